package com.kestrova.app;

import android.content.Context;
import android.media.AudioAttributes;
import android.media.AudioDeviceCallback;
import android.media.AudioDeviceInfo;
import android.media.AudioFocusRequest;
import android.media.AudioManager;
import android.os.Build;
import java.lang.reflect.InvocationHandler;
import java.lang.reflect.Method;
import java.lang.reflect.Proxy;
import java.util.HashMap;
import java.util.Map;
import java.util.concurrent.Executor;
import org.json.JSONArray;
import org.json.JSONObject;

/**
 * How the app shares the phone's sound. A recording asks for it; speech doesn't, so a call is known by the phone's sound mode.
 * Events {interruption: boolean} and {devices: {added, removed}}.
 */
final class Sound implements Bridge.Methods, Bridge.Source, AudioManager.OnAudioFocusChangeListener {
    private static final long LOOK_EVERY = 1000;
    /** So long, in milliseconds, the browser engine may keep the phone's sound mode when it has recorded. */
    private static final long GIVING_BACK = 3000;
    private static final int CALL_SCREENING = 4; // MODE_CALL_SCREENING, API 30
    private static final Map<Integer, String> TYPES = new HashMap<Integer, String>();
    static {
        Object[] types = {1, "unknown", 2, "builtInSpeaker", 3, "wiredHeadset", 4, "wiredHeadphones", 7, "bluetoothSco", 8,
            "bluetoothA2dp", 9, "hdmi", 10, "hdmiArc", 11, "usbAudio", 12, "usbAudio", 13, "dock", 15, "builtInMic", 22, "usbAudio",
            23, "hearingAid", 26, "bluetoothSco", 27, "bluetoothA2dp"};
        for (int i = 0; i < types.length; i += 2) TYPES.put((Integer) types[i], (String) types[i + 1]);
    }

    private final AudioManager manager;
    private final MainThread main;
    private Bridge.Sink sink;
    private boolean isSpeaking, isRecording, isGivingBack, isInterrupted, hasLostFocus, knowsDevices;
    private Object modeListener;
    private int gain = AudioManager.AUDIOFOCUS_GAIN_TRANSIENT_EXCLUSIVE;
    private AudioFocusRequest request;

    Sound(Context context, MainThread main) {
        manager = (AudioManager) context.getSystemService(Context.AUDIO_SERVICE);
        this.main = main;
        if (Build.VERSION.SDK_INT >= 31) hearModeChanges();
    }

    private void hearModeChanges() {
        try {
            Class<?> kind = Class.forName("android.media.AudioManager$OnModeChangedListener");
            modeListener = Proxy.newProxyInstance(kind.getClassLoader(), new Class<?>[] {kind}, new InvocationHandler() {
                @Override public Object invoke(Object self, Method method, Object[] arguments) {
                    if (method.getName().equals("onModeChanged")) compare();
                    if (method.getName().equals("equals")) return self == arguments[0];
                    return method.getName().equals("hashCode") ? (Object) 1 : null;
                }
            });
            Newer.call(AudioManager.class, "addOnModeChangedListener", manager, new Class<?>[] {Executor.class, kind}, main, modeListener);
        } catch (ClassNotFoundException e) {
            throw new IllegalStateException(e);
        }
    }

    void close() {
        main.callOff(look);
        main.callOff(givenBack);
        if (modeListener == null) return;
        Class<?> kind = modeListener.getClass().getInterfaces()[0];
        Newer.call(AudioManager.class, "removeOnModeChangedListener", manager, new Class<?>[] {kind}, modeListener);
    }

    void isSpeaking(boolean is) {
        isSpeaking = is;
        look.run();
    }

    /** Older phones don't tell of a call. */
    private final Runnable look = new Runnable() {
        @Override public void run() {
            main.callOff(this);
            compare();
            if (Build.VERSION.SDK_INT < 31 && (isSpeaking || isRecording || isInterrupted)) main.later(LOOK_EVERY, this);
        }
    };

    private final Runnable givenBack = new Runnable() {
        @Override public void run() {
            isGivingBack = false;
            compare();
        }
    };

    private void compare() {
        int mode = manager.getMode();
        // The browser engine sets "in communication" itself when it records, and takes it back a moment later: then only the lost
        // focus tells of another app's call.
        boolean isCommunicating = mode == AudioManager.MODE_IN_COMMUNICATION;
        if (!isCommunicating && !isRecording) isGivingBack = false;
        boolean isInCall = mode == AudioManager.MODE_IN_CALL || mode == AudioManager.MODE_RINGTONE || mode == CALL_SCREENING
                || isCommunicating && !isRecording && !isGivingBack;
        boolean now = isInCall || hasLostFocus;
        if (now == isInterrupted) return;
        isInterrupted = now;
        if (sink != null) sink.event(Bridge.json("interruption", now));
    }

    @Override public void onAudioFocusChange(int change) {
        hasLostFocus = change == AudioManager.AUDIOFOCUS_LOSS || change == AudioManager.AUDIOFOCUS_LOSS_TRANSIENT;
        compare();
    }

    @Override public String[] names() { return new String[] {"setConfiguration", "getDevices", "setRecording"}; }

    @Override public void call(String method, Object args, Bridge.Reply reply) throws Exception {
        if (method.equals("getDevices")) {
            reply.ok(list(manager.getDevices(AudioManager.GET_DEVICES_ALL)));
            return;
        }
        if (method.equals("setConfiguration")) gain = ((JSONObject) args).optInt("androidAudioFocusGainType", gain);
        else setRecording(((JSONObject) args).getBoolean("isRecording"));
        reply.ok(null);
    }

    private void setRecording(boolean is) {
        if (is == isRecording) return;
        isRecording = is;
        isGivingBack = !is && !hasLostFocus;
        main.callOff(givenBack);
        if (isGivingBack) main.later(GIVING_BACK, givenBack);
        if (is) {
            AudioAttributes attributes = new AudioAttributes.Builder().setContentType(AudioAttributes.CONTENT_TYPE_SPEECH)
                    .setUsage(AudioAttributes.USAGE_VOICE_COMMUNICATION).build();
            request = new AudioFocusRequest.Builder(gain).setAudioAttributes(attributes).setOnAudioFocusChangeListener(this).build();
            Newer.call(AudioManager.class, "requestAudioFocus", manager, new Class<?>[] {AudioFocusRequest.class}, request);
        } else {
            Newer.call(AudioManager.class, "abandonAudioFocusRequest", manager, new Class<?>[] {AudioFocusRequest.class}, request);
            hasLostFocus = false;
        }
        look.run();
    }

    private final AudioDeviceCallback devices = new AudioDeviceCallback() {
        @Override public void onAudioDevicesAdded(AudioDeviceInfo[] added) {
            if (knowsDevices) tell(added, new AudioDeviceInfo[0]);
            knowsDevices = true; // the first time it tells all that are there
        }

        @Override public void onAudioDevicesRemoved(AudioDeviceInfo[] removed) { tell(new AudioDeviceInfo[0], removed); }
    };

    private void tell(AudioDeviceInfo[] added, AudioDeviceInfo[] removed) {
        if (sink != null) sink.event(Bridge.json("devices", Bridge.json("added", list(added), "removed", list(removed))));
    }

    private static JSONArray list(AudioDeviceInfo[] devices) {
        JSONArray list = new JSONArray();
        for (AudioDeviceInfo device : devices) {
            String type = TYPES.get(device.getType());
            list.put(Bridge.json("id", String.valueOf(device.getId()), "name", String.valueOf(device.getProductName()),
                    "type", type == null ? "unknown" : type, "isInput", device.isSource(), "isOutput", device.isSink()));
        }
        return list;
    }

    @Override public void start(Bridge.Sink to) {
        sink = to;
        knowsDevices = false;
        manager.registerAudioDeviceCallback(devices, null);
    }

    @Override public void stop() {
        sink = null;
        manager.unregisterAudioDeviceCallback(devices);
        setRecording(false); // the page that recorded has gone
    }
}
