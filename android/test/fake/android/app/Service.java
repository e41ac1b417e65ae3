package android.app;
import fake.Phone;
public abstract class Service extends android.content.ContextWrapper {
    public Service() { super(null); }
    public Object getSystemService(String name) { return Phone.services.get(name); }
    public int onStartCommand(android.content.Intent i, int flags, int id) { return 0; }
    public void onTaskRemoved(android.content.Intent i) {}
    public void onDestroy() {}
    public final void startForeground(int id, Notification n) { Phone.notice = n; }
    public final void stopSelf() { Phone.notice = null; onDestroy(); }
}
