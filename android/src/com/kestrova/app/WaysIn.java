package com.kestrova.app;

import android.content.Intent;
import org.json.JSONObject;

/** "com.kestrova.app/deep_link": links, and the entries of the launcher's menu. What came before the page asked is kept, once. */
final class WaysIn implements Bridge.Methods {
    private static final String CHANNEL = "com.kestrova.app/deep_link";
    private static final String OPEN = "com.kestrova.app.OPEN"; // by the launcher's menu

    private final Bridge bridge;
    private String link;
    private JSONObject action;
    private boolean hasAsked;

    WaysIn(Bridge bridge) { this.bridge = bridge; }

    void startedBy(Intent intent) {
        if (Intent.ACTION_VIEW.equals(intent.getAction()) && intent.getDataString() != null) link = intent.getDataString();
        else if (OPEN.equals(intent.getAction()) && intent.getStringExtra("intentName") != null) {
            action = Bridge.json("intentName", intent.getStringExtra("intentName"));
        }
    }

    void opened(Intent intent) {
        startedBy(intent);
        if (!hasAsked) return;
        if (link != null) bridge.callApp(CHANNEL, "onDeepLink", link);
        else if (action != null) bridge.callApp(CHANNEL, "onQuickAction", action);
        link = null;
        action = null;
    }

    /** The page has gone: the next one asks again. */
    void reset() { hasAsked = false; }

    @Override public String[] names() { return new String[] {"getPendingDeepLink", "getPendingQuickAction"}; }

    @Override public void call(String method, Object args, Bridge.Reply reply) {
        hasAsked = true;
        if (method.equals("getPendingDeepLink")) {
            reply.ok(link);
            if (link != null) action = null; // the app goes one way
            link = null;
        } else {
            reply.ok(action);
            action = null;
        }
    }
}
