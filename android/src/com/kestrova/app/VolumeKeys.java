package com.kestrova.app;

import android.view.KeyEvent;
import org.json.JSONObject;

/** "com.kestrova.app/volume_key_events" and "…/volume_key_control". */
final class VolumeKeys implements Bridge.Source, Bridge.Methods {
    private Bridge.Sink sink;
    private boolean takesUp, takesDown;

    @Override public void start(Bridge.Sink to) { sink = to; }

    @Override public void stop() {
        sink = null;
        takesUp = takesDown = false; // a page that crashed must not keep the keys
    }

    @Override public String[] names() { return new String[] {"setConsumeSystemVolumeKeys"}; }

    @Override public void call(String method, Object args, Bridge.Reply reply) throws Exception {
        takesUp = ((JSONObject) args).getBoolean("consumeVolumeUp");
        takesDown = ((JSONObject) args).getBoolean("consumeVolumeDown");
        reply.ok(null);
    }

    /** Whether the app keeps the key from changing the volume. */
    boolean key(KeyEvent event) {
        boolean isUp = event.getKeyCode() == KeyEvent.KEYCODE_VOLUME_UP;
        if (!isUp && event.getKeyCode() != KeyEvent.KEYCODE_VOLUME_DOWN) return false;
        if (sink == null || !(isUp ? takesUp : takesDown)) return false;
        if (event.getAction() == KeyEvent.ACTION_DOWN && event.getRepeatCount() == 0) {
            sink.event(Bridge.json("type", isUp ? "up" : "down", "timestamp", System.currentTimeMillis()));
        }
        return true; // its release, too
    }
}
