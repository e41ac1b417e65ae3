package com.kestrova.app;

import android.accessibilityservice.AccessibilityServiceInfo;
import android.content.Context;
import android.content.pm.ApplicationInfo;
import android.view.accessibility.AccessibilityEvent;
import android.view.accessibility.AccessibilityManager;
import java.util.Locale;
import org.json.JSONArray;
import org.json.JSONObject;

/** "com.kestrova.app/accessibility_service_events" and "…/accessibility_service": which services speak. */
final class ScreenReader implements Bridge.Source, Bridge.Methods, AccessibilityManager.TouchExplorationStateChangeListener,
        AccessibilityManager.AccessibilityStateChangeListener {
    private final AccessibilityManager manager;
    private Bridge.Sink sink;
    private String told = "";

    ScreenReader(Context context) {
        manager = (AccessibilityManager) context.getSystemService(Context.ACCESSIBILITY_SERVICE);
    }

    boolean isOn() {
        JSONObject state = state("");
        return state.optBoolean("talkBackEnabled") || state.optBoolean("thirdPartyScreenReaderEnabled");
    }

    private JSONObject state(String source) {
        boolean system = false;
        boolean other = false;
        JSONArray ids = new JSONArray();
        for (AccessibilityServiceInfo service : manager.getEnabledAccessibilityServiceList(AccessibilityServiceInfo.FEEDBACK_SPOKEN)) {
            // It speaks only what is selected for it: who relies on it would hear nothing else.
            if (service.getId().toLowerCase(Locale.ROOT).contains("selecttospeak")) continue;
            ids.put(service.getId());
            if (isOfSystem(service)) system = true;
            else other = true;
        }
        return Bridge.json("talkBackEnabled", system, "thirdPartyScreenReaderEnabled", other, "source", source, "serviceIds", ids);
    }

    private static boolean isOfSystem(AccessibilityServiceInfo service) {
        if (service.getId().toLowerCase(Locale.ROOT).contains("talkback")) return true; // also as an update from a market
        ApplicationInfo app = service.getResolveInfo().serviceInfo.applicationInfo;
        return (app.flags & ApplicationInfo.FLAG_SYSTEM) != 0;
    }

    @Override public String[] names() {
        return new String[] {"isTalkBackEnabled", "isThirdPartyScreenReaderEnabled", "getEnabledServiceIds"};
    }

    @Override public void call(String method, Object args, Bridge.Reply reply) {
        reply.ok(state("").opt(method.equals("isTalkBackEnabled") ? "talkBackEnabled"
                : method.equals("getEnabledServiceIds") ? "serviceIds" : "thirdPartyScreenReaderEnabled"));
    }

    /** The favours that the app asks of a screen reader, on "accessibility_service". */
    final class Favours implements Bridge.Methods {
        @Override public String[] names() {
            return new String[] {"announceScreenChange", "stopVoiceOver", "silenceAndClearFocus"};
        }

        @Override public void call(String method, Object args, Bridge.Reply reply) throws Exception {
            if (manager.isEnabled()) {
                if (method.equals("announceScreenChange")) {
                    AccessibilityEvent event = AccessibilityEvent.obtain(AccessibilityEvent.TYPE_ANNOUNCEMENT);
                    event.getText().add(((JSONObject) args).getString("text"));
                    event.setPackageName("com.kestrova.app");
                    manager.sendAccessibilityEvent(event);
                } else manager.interrupt();
            }
            reply.ok(null);
        }
    }

    @Override public void start(Bridge.Sink to) {
        sink = to;
        told = state("").toString();
        manager.addTouchExplorationStateChangeListener(this);
        manager.addAccessibilityStateChangeListener(this);
    }

    @Override public void stop() {
        sink = null;
        manager.removeTouchExplorationStateChangeListener(this);
        manager.removeAccessibilityStateChangeListener(this);
    }

    @Override public void onTouchExplorationStateChanged(boolean on) { look(); }
    @Override public void onAccessibilityStateChanged(boolean on) { look(); }

    /** Not every change is told: whoever comes back from the settings may have made one. */
    void look() {
        String now = state("").toString();
        if (sink == null || now.equals(told)) return;
        told = now;
        sink.event(state("serviceList"));
    }
}
