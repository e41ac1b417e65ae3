package android.os;
public class PowerManager {
    public final class WakeLock {
        public void acquire() { fake.Phone.isAwake = true; }
        public void release() { fake.Phone.isAwake = false; }
    }
    public WakeLock newWakeLock(int levels, String tag) { return new WakeLock(); }
}
