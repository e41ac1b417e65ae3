package android.media;
import java.util.concurrent.Executor;
public class AudioManager {
    public interface OnAudioFocusChangeListener { void onAudioFocusChange(int change); }
    public interface OnModeChangedListener { void onModeChanged(int mode); }
    public volatile int mode;
    public volatile boolean isAskedFor;
    private OnModeChangedListener listener;
    private Executor executor;
    public int getMode() { return mode; }
    public void setMode(int m) { mode = m; if (listener != null) executor.execute(() -> listener.onModeChanged(m)); }
    public void addOnModeChangedListener(Executor e, OnModeChangedListener l) { executor = e; listener = l; }
    public AudioDeviceInfo[] getDevices(int flags) { return new AudioDeviceInfo[0]; }
    public void registerAudioDeviceCallback(AudioDeviceCallback c, android.os.Handler h) {}
    public void unregisterAudioDeviceCallback(AudioDeviceCallback c) {}
    public int requestAudioFocus(AudioFocusRequest r) { isAskedFor = true; return 1; }
    public int abandonAudioFocusRequest(AudioFocusRequest r) { isAskedFor = false; return 1; }
}
