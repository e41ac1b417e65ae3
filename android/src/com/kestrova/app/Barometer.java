package com.kestrova.app;

import android.content.Context;
import android.hardware.Sensor;
import android.hardware.SensorEvent;
import android.hardware.SensorEventListener;
import android.hardware.SensorManager;
import org.json.JSONException;
import org.json.JSONObject;

/** Events {hectopascal, time}, about five a second. */
final class Barometer implements Bridge.Source, SensorEventListener {
    private final SensorManager sensors;
    private Bridge.Sink sink;

    Barometer(Context context) { sensors = (SensorManager) context.getSystemService(Context.SENSOR_SERVICE); }

    @Override public void start(Bridge.Sink to) throws Bridge.Unavailable {
        Sensor barometer = sensors.getDefaultSensor(Sensor.TYPE_PRESSURE);
        if (barometer == null) throw new Bridge.Unavailable("no barometer");
        sink = to;
        sensors.registerListener(this, barometer, 200000);
    }

    @Override public void stop() { sensors.unregisterListener(this); }

    @Override public void onSensorChanged(SensorEvent event) {
        try {
            sink.event(new JSONObject().put("hectopascal", (double) event.values[0]).put("time", System.currentTimeMillis()));
        } catch (JSONException broken) {
            // NaN from a broken sensor: nothing to tell
        }
    }

    @Override public void onAccuracyChanged(Sensor sensor, int accuracy) {}
}
