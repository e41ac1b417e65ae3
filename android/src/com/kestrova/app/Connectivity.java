package com.kestrova.app;

import android.content.Context;
import android.net.ConnectivityManager;
import android.net.Network;
import android.net.NetworkCapabilities;
import android.net.NetworkRequest;
import org.json.JSONArray;

/** "kinds" answers what the phone is connected by; each change is an event. */
final class Connectivity implements Bridge.Methods, Bridge.Source {
    private static final String[] KINDS = {"mobile", "wifi", "bluetooth", "ethernet", "vpn"}; // by Android's numbers

    private static final long SETTLING = 1000;

    private final ConnectivityManager manager;
    private final MainThread main;
    private Bridge.Sink sink;
    private String told = "";

    Connectivity(Context context, MainThread main) {
        manager = (ConnectivityManager) context.getSystemService(Context.CONNECTIVITY_SERVICE);
        this.main = main;
    }

    private JSONArray kinds() {
        JSONArray kinds = new JSONArray();
        Network active = manager.getActiveNetwork();
        NetworkCapabilities now = active == null ? null : manager.getNetworkCapabilities(active);
        if (now != null) {
            for (int i = 0; i < KINDS.length; i++) if (now.hasTransport(i)) kinds.put(KINDS[i]);
            if (kinds.length() == 0) kinds.put("other");
        }
        return kinds.length() == 0 ? kinds.put("none") : kinds;
    }

    @Override public String[] names() { return new String[] {"kinds"}; }

    @Override public void call(String method, Object args, Bridge.Reply reply) { reply.ok(kinds()); }

    @Override public void start(Bridge.Sink to) {
        sink = to;
        told = kinds().toString();
        manager.registerNetworkCallback(new NetworkRequest.Builder().addCapability(NetworkCapabilities.NET_CAPABILITY_INTERNET).build(), changes);
    }

    @Override public void stop() {
        sink = null;
        manager.unregisterNetworkCallback(changes);
    }

    // These come on a thread of the system's.
    private final ConnectivityManager.NetworkCallback changes = new ConnectivityManager.NetworkCallback() {
        @Override public void onAvailable(Network network) { main.execute(compare); }
        @Override public void onLost(Network network) {
            main.execute(compare);
            main.later(SETTLING, compare); // until then it may still count as the one in use
        }
        @Override public void onCapabilitiesChanged(Network network, NetworkCapabilities now) { main.execute(compare); }
    };

    private final Runnable compare = new Runnable() {
        @Override public void run() {
            JSONArray now = kinds();
            if (sink == null || now.toString().equals(told)) return;
            told = now.toString();
            sink.event(now);
        }
    };
}
