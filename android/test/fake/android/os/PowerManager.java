package android.os;
import fake.Phone;
import java.util.*;
import java.util.concurrent.ConcurrentHashMap;
public class PowerManager {
    private static final Set<WakeLock> held = ConcurrentHashMap.newKeySet();
    public final class WakeLock {
        public void acquire() { held.add(this); Phone.isAwake = true; }
        public void acquire(long most) { acquire(); }
        public void release() { held.remove(this); Phone.isAwake = !held.isEmpty(); }
        public boolean isHeld() { return held.contains(this); }
    }
    public WakeLock newWakeLock(int levels, String tag) { return new WakeLock(); }
    /** The app's process has ended. */
    public static void releaseAll() { held.clear(); Phone.isAwake = false; }
}
