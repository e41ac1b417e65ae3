package com.kestrova.app;

import android.os.Handler;
import android.os.Looper;
import java.util.concurrent.Executor;

/** Everything that touches the bridge runs here. */
final class MainThread implements Executor {
    private final Handler handler = new Handler(Looper.getMainLooper());

    @Override public void execute(Runnable work) { handler.post(work); }

    void later(long milliseconds, Runnable work) { handler.postDelayed(work, milliseconds); }

    void callOff(Runnable work) { handler.removeCallbacks(work); }
}
