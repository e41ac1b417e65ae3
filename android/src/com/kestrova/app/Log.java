package com.kestrova.app;

import org.json.JSONObject;

/** "print" {line}: what the app tells about itself, for `adb logcat -s Kestrova`. */
final class Log implements Bridge.Methods {
    private static final int LONGEST = 1000; // in characters: the phone's log cuts a line after 4,000 bytes

    @Override public String[] names() { return new String[] {"print"}; }

    @Override public void call(String method, Object args, Bridge.Reply reply) throws Exception {
        String line = ((JSONObject) args).getString("line");
        for (int at = 0; at == 0 || at < line.length(); at += LONGEST) {
            android.util.Log.i("Kestrova", line.substring(at, Math.min(line.length(), at + LONGEST)));
        }
        reply.ok(null);
    }
}
