package com.kestrova.app;

import android.Manifest;
import android.content.Context;
import android.content.pm.PackageManager;
import android.location.Location;
import android.location.LocationListener;
import android.location.LocationManager;
import android.os.Bundle;
import android.os.SystemClock;
import org.json.JSONException;
import org.json.JSONObject;

/** Fixes in WGS-84, also while another app is in front; {error} when the phone can't know where it is. */
final class Positions implements Bridge.Source, LocationListener {
    private static final String[] PROVIDERS = {LocationManager.GPS_PROVIDER, LocationManager.NETWORK_PROVIDER};
    /** So long after a satellite fix the network, which is far less exact, has nothing to add. In milliseconds. */
    private static final long SATELLITES_LAST = 10000;

    private final Context context;
    private final LocationManager manager;
    private Bridge.Sink sink;
    private long lastSatelliteFix;

    Positions(Context context) {
        this.context = context;
        manager = (LocationManager) context.getSystemService(Context.LOCATION_SERVICE);
    }

    @Override public void start(Bridge.Sink to) {
        // "Approximate" ones may lie two kilometres off: they would name a wrong street.
        if (context.checkSelfPermission(Manifest.permission.ACCESS_FINE_LOCATION) != PackageManager.PERMISSION_GRANTED) {
            throw new SecurityException("no exact positions");
        }
        sink = to;
        lastSatelliteFix = -SATELLITES_LAST;
        for (String provider : PROVIDERS) {
            if (manager.getAllProviders().contains(provider)) manager.requestLocationUpdates(provider, 1000, 0, this);
        }
        tellIfOff();
    }

    @Override public void stop() { manager.removeUpdates(this); }

    private void tellIfOff() {
        for (String provider : PROVIDERS) if (manager.isProviderEnabled(provider)) return;
        sink.event(Bridge.json("error", "POSITION_UNAVAILABLE"));
    }

    @Override public void onLocationChanged(Location location) {
        long now = SystemClock.elapsedRealtime();
        if (LocationManager.GPS_PROVIDER.equals(location.getProvider())) lastSatelliteFix = now;
        else if (now - lastSatelliteFix < SATELLITES_LAST) return;
        try {
            // By the phone's own clock: that of the satellites may differ.
            long time = System.currentTimeMillis() - (now - location.getElapsedRealtimeNanos() / 1000000);
            JSONObject fix = new JSONObject().put("latitude", location.getLatitude()).put("longitude", location.getLongitude())
                    .put("accuracy", location.getAccuracy()).put("timestamp", time);
            if (location.hasAltitude()) fix.put("altitude", location.getAltitude());
            if (location.hasSpeed()) fix.put("speed", location.getSpeed());
            if (location.hasBearing()) fix.put("bearing", location.getBearing());
            sink.event(fix);
        } catch (JSONException broken) {
            // NaN: no fix
        }
    }

    // Without bodies of their own these crash on Android up to 10, where they are abstract.
    @Override public void onStatusChanged(String provider, int status, Bundle extras) {}
    @Override public void onProviderEnabled(String provider) {}
    @Override public void onProviderDisabled(String provider) { tellIfOff(); }
}
