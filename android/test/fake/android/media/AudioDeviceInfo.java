package android.media;
public final class AudioDeviceInfo {
    private final int id, type;
    private final String name;
    private final boolean isSource;
    public AudioDeviceInfo(int i, int t, String n, boolean s) { id = i; type = t; name = n; isSource = s; }
    public int getId() { return id; }
    public int getType() { return type; }
    public CharSequence getProductName() { return name; }
    public boolean isSource() { return isSource; }
    public boolean isSink() { return !isSource; }
}
