package com.kestrova.app;

import android.content.Context;
import android.media.AudioAttributes;
import android.os.VibrationEffect;
import android.os.Vibrator;
import org.json.JSONObject;

/** "native_haptics". A page may vibrate only after a touch; the phone may always. */
final class Haptics implements Bridge.Methods {
    /** What leads somebody is felt while the battery saver is on, too, and from a pocket. */
    static final AudioAttributes GUIDANCE = new AudioAttributes.Builder().setUsage(AudioAttributes.USAGE_ALARM).build();

    private final Vibrator motor;
    private final Journey journey;

    Haptics(Context context, Journey journey) {
        motor = (Vibrator) context.getSystemService(Context.VIBRATOR_SERVICE);
        this.journey = journey;
    }

    @Override public String[] names() { return new String[] {"impactFeedback", "continuousVibration", "workingFeedback"}; }

    @Override public void call(String method, Object args, Bridge.Reply reply) throws Exception {
        if (motor == null || !motor.hasVibrator()) throw new Bridge.Unavailable("no vibration motor");
        long[] times = {20, 60, 20};
        int[] strengths = {120, 0, 120};
        if (method.equals("continuousVibration")) {
            times = new long[] {((JSONObject) args).getLong("duration")};
            strengths = new int[] {200};
        } else if (method.equals("impactFeedback")) {
            String style = ((JSONObject) args).getString("style");
            times = new long[] {style.equals("heavy") ? 60 : style.equals("medium") ? 30 : 15};
            strengths = new int[] {style.equals("heavy") ? 255 : style.equals("medium") ? 180 : 100};
        }
        VibrationEffect effect = VibrationEffect.createWaveform(times, strengths, -1);
        if (journey.isUnderWay()) motor.vibrate(effect, GUIDANCE);
        else motor.vibrate(effect);
        reply.ok(null);
    }
}
