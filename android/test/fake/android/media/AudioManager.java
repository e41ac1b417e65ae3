package android.media;
import java.util.*;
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
    public void removeOnModeChangedListener(OnModeChangedListener l) { if (listener == l) listener = null; }
    private final Set<AudioDeviceInfo> devices = new LinkedHashSet<>(List.of(new AudioDeviceInfo(1, 2, "Desk", false), new AudioDeviceInfo(2, 15, "Desk", true)));
    private AudioDeviceCallback callback;
    public AudioDeviceInfo[] getDevices(int flags) { return devices.toArray(new AudioDeviceInfo[0]); }
    /** As the phone does, it first tells all that are there. */
    public void registerAudioDeviceCallback(AudioDeviceCallback c, android.os.Handler h) {
        callback = c;
        fake.Phone.main.execute(fake.Phone.guarded(() -> c.onAudioDevicesAdded(getDevices(3))));
    }
    public void unregisterAudioDeviceCallback(AudioDeviceCallback c) { callback = null; }
    public void plug(AudioDeviceInfo d, boolean in) {
        if (in) devices.add(d); else devices.remove(d);
        if (callback == null) return;
        if (in) callback.onAudioDevicesAdded(new AudioDeviceInfo[] {d}); else callback.onAudioDevicesRemoved(new AudioDeviceInfo[] {d});
    }
    public int requestAudioFocus(AudioFocusRequest r) { isAskedFor = true; return 1; }
    public int abandonAudioFocusRequest(AudioFocusRequest r) { isAskedFor = false; return 1; }
}
