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
    private final SharedPreferences asked;
    private final Queue<Object[]> waiting = new ArrayDeque<Object[]>();

    Permissions(Activity activity) {
        this.activity = activity;
        asked = activity.getSharedPreferences("permissions", Context.MODE_PRIVATE);
    }

    boolean has(String name) { return activity.checkSelfPermission(name) == PackageManager.PERMISSION_GRANTED; }

    boolean wasAskedFor(String name) { return asked.getBoolean(name, false); }

    /** Android says "no more questions" and "never asked" in the same way, so what was asked is noted. */
    private String status(String[] names) {
        if (names == null || has(names[0])) return "granted"; // older phones don't ask for it
        if (names[names.length - 1].equals(SOME_PHOTOS) && has(SOME_PHOTOS)) return "limited";
        boolean mayAsk = activity.shouldShowRequestPermissionRationale(names[0]);
        return wasAskedFor(names[0]) && !mayAsk ? "permanentlyDenied" : "denied";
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
        for (String name : names) asked.edit().putBoolean(name, true).apply(); // none when the question was swept away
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
            return true;
        } catch (ActivityNotFoundException e) {
            return false;
        }
    }
}
