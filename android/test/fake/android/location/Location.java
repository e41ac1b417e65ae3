package android.location;
public class Location {
    private final String provider;
    private final double latitude, longitude;
    private final long at = System.nanoTime();
    public Location(String p, double la, double lo) { provider = p; latitude = la; longitude = lo; }
    public String getProvider() { return provider; }
    public double getLatitude() { return latitude; }
    public double getLongitude() { return longitude; }
    public float getAccuracy() { return 5; }
    public long getElapsedRealtimeNanos() { return at; }
    public boolean hasAltitude() { return false; }
    public double getAltitude() { return 0; }
    public boolean hasSpeed() { return true; }
    public float speed = 1.25f, bearing = 90;
    public float getSpeed() { return speed; }
    public boolean hasBearing() { return true; }
    public float getBearing() { return bearing; }
}
