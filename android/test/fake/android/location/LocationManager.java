package android.location;
import java.util.*;
public class LocationManager {
    public final Set<String> on = new HashSet<>(List.of("gps", "network"));
    public volatile LocationListener listener;
    public List<String> getAllProviders() { return List.of("gps", "network"); }
    public boolean isProviderEnabled(String p) { return on.contains(p); }
    public void requestLocationUpdates(String p, long ms, float metres, LocationListener l) {
        if (fake.Phone.granted.stream().noneMatch(name -> name.endsWith("_LOCATION"))) throw new SecurityException("no location");
        listener = l;
    }
    public void removeUpdates(LocationListener l) { listener = null; }
}
