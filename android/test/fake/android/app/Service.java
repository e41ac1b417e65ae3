package android.app;
import android.content.Intent;
import fake.Phone;
/** Only one runs at a time. */
public abstract class Service extends android.content.ContextWrapper {
    private static final int STICKY = 1;
    public static volatile Service running;
    private static boolean comesBack;
    private static int starts;
    public Service() { super(null); }
    public Object getSystemService(String name) { return Phone.services.get(name); }
    public android.content.Context getApplicationContext() { return this; }
    public android.content.SharedPreferences getSharedPreferences(String name, int mode) { return fake.Settings.of(name); }
    public int onStartCommand(Intent i, int flags, int id) { return 0; }
    public void onTaskRemoved(Intent i) {}
    public void onDestroy() {}
    public final void startForeground(int id, Notification n) {
        Phone.notice = n;
        n.isSeen = android.os.Build.VERSION.SDK_INT < 33 || Phone.granted.contains("android.permission.POST_NOTIFICATIONS");
    }
    public final void stopSelf() { stop(); }
    public final void stopSelf(int id) { if (id == starts) stop(); }

    static void start(Class<?> kind, Intent intent) {
        try {
            if (running == null) running = (Service) kind.getDeclaredConstructor().newInstance();
        } catch (ReflectiveOperationException e) { throw new IllegalArgumentException(e); }
        Service started = running;
        int id = ++starts;
        Phone.main.execute(Phone.guarded(() -> { if (running == started) comesBack = started.onStartCommand(intent, 0, id) == STICKY; }));
    }

    static void stop() {
        Service stopped = running;
        running = null;
        Phone.notice = null;
        if (stopped != null) stopped.onDestroy();
    }

    /** The system has ended the app's process: whoever wants to come back does so alone, and without what it was started by. */
    public static void endProcess() {
        Service ended = running;
        running = null;
        Phone.notice = null;
        if (ended != null && comesBack) start(ended.getClass(), null);
    }
}
