package com.kestrova.app;

import android.Manifest;
import android.app.Activity;
import android.content.ActivityNotFoundException;
import android.content.Context;
import android.content.Intent;
import android.content.SharedPreferences;
import android.content.pm.PackageManager;
import android.net.Uri;
import android.os.Build;
import java.util.ArrayDeque;
import java.util.HashMap;
import java.util.Map;
import java.util.Queue;
import org.json.JSONObject;

/** "status" {kind}, "request" {kind}, "openSettings". A WebView has no way to ask, and without answers the app stays locked. */
final class Permissions implements Bridge.Methods {
    static final String NOTIFICATIONS = "android.permission.POST_NOTIFICATIONS";
    private static final String SOME_PHOTOS = "android.permission.READ_MEDIA_VISUAL_USER_SELECTED";

    /** What each kind asks for, the one that decides first. */
    private static final Map<String, String[]> NAMES = new HashMap<String, String[]>();
    static {
        int level = Build.VERSION.SDK_INT;
        NAMES.put("microphone", new String[] {Manifest.permission.RECORD_AUDIO});
        NAMES.put("camera", new String[] {Manifest.permission.CAMERA});
        String photos = "android.permission.READ_MEDIA_IMAGES";
        NAMES.put("photos", level >= 34 ? new String[] {photos, SOME_PHOTOS} : new String[] {photos});
        NAMES.put("storage", level <= 28
                ? new String[] {Manifest.permission.READ_EXTERNAL_STORAGE, Manifest.permission.WRITE_EXTERNAL_STORAGE}
                : new String[] {Manifest.permission.READ_EXTERNAL_STORAGE});
        // From Android 12 on, exact positions are given only to who asks for both at once.
        NAMES.put("locationWhenInUse",
                new String[] {Manifest.permission.ACCESS_FINE_LOCATION, Manifest.permission.ACCESS_COARSE_LOCATION});
        if (level >= 29) NAMES.put("activityRecognition", new String[] {"android.permission.ACTIVITY_RECOGNITION"});
    }

    private final Activity activity;
    private final SharedPreferences refused;
    private final Queue<Object[]> waiting = new ArrayDeque<Object[]>();

    Permissions(Activity activity) {
        this.activity = activity;
        refused = activity.getSharedPreferences("refused_permissions", Context.MODE_PRIVATE);
    }

    boolean has(String name) { return activity.checkSelfPermission(name) == PackageManager.PERMISSION_GRANTED; }

    boolean wasRefused(String name) { return refused.getBoolean(name, false); }

    /**
     * Android says "no more questions" and "ask me" in the same way, so a "no" is noted. What was allowed only for once, or was
     * taken back from an app that nobody used, is asked for again.
     */
    private String status(String[] names) {
        if (names == null) return "granted"; // older phones don't ask for it
        if (has(names[0])) {
            note(names[0], false);
            return "granted";
        }
        if (names[names.length - 1].equals(SOME_PHOTOS) && has(SOME_PHOTOS)) return "limited";
        boolean mayAsk = activity.shouldShowRequestPermissionRationale(names[0]);
        return wasRefused(names[0]) && !mayAsk ? "permanentlyDenied" : "denied";
    }

    private void note(String name, boolean isRefused) {
        if (isRefused != wasRefused(name)) refused.edit().putBoolean(name, isRefused).apply();
    }

    /** One question at a time: Android drops a second one. */
    void ask(String[] names, Runnable then) {
        waiting.add(new Object[] {names, then});
        if (waiting.size() == 1) next();
    }

    private void next() {
        if (!waiting.isEmpty()) activity.requestPermissions((String[]) waiting.peek()[0], 1);
    }

    void answered(String[] names) {
        // After a first "no" it wants a reason; it wants none when the question was only swept away.
        for (String name : names) if (activity.shouldShowRequestPermissionRationale(name)) note(name, true);
        Object[] done = waiting.poll();
        if (done != null) ((Runnable) done[1]).run();
        next();
    }

    @Override public String[] names() { return new String[] {"status", "request", "openSettings"}; }

    @Override public void call(String method, Object args, final Bridge.Reply reply) throws Exception {
        if (method.equals("openSettings")) {
            reply.ok(openSettings());
            return;
        }
        final String[] names = NAMES.get(((JSONObject) args).getString("kind"));
        if (method.equals("status") || !status(names).equals("denied")) {
            reply.ok(status(names));
            return;
        }
        ask(names, new Runnable() {
            @Override public void run() { reply.ok(status(names)); }
        });
    }

    private boolean openSettings() {
        try {
            activity.startActivity(new Intent("android.settings.APPLICATION_DETAILS_SETTINGS",
                    Uri.parse("package:" + activity.getPackageName())));
            // Somebody may choose "ask every time" there: then the app may ask again, which Android tells nobody.
            refused.edit().clear().apply();
            return true;
        } catch (ActivityNotFoundException e) {
            return false;
        }
    }
}
