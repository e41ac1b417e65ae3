package android.os;
import fake.Phone;
import java.util.*;
import java.util.concurrent.*;
public class PowerManager {
    private static final Set<WakeLock> held = ConcurrentHashMap.newKeySet();
    public final class WakeLock {
        private Future<?> end;
        public void setReferenceCounted(boolean is) {}
        public void acquire() {
            if (end != null) end.cancel(false);
            held.add(this);
            Phone.isAwake = true;
        }
        public void acquire(long most) {
            acquire();
            end = Phone.main.schedule(this::release, most / Integer.getInteger("hurry", 1), TimeUnit.MILLISECONDS);
        }
        public void release() {
            if (end != null) end.cancel(false);
            held.remove(this);
            Phone.isAwake = !held.isEmpty();
        }
        public boolean isHeld() { return held.contains(this); }
    }
    public WakeLock newWakeLock(int levels, String tag) { return new WakeLock(); }
    /** The app's process has ended. */
    public static void releaseAll() { held.clear(); Phone.isAwake = false; }
}
