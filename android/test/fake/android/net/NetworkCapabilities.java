package android.net;
public class NetworkCapabilities { public boolean hasTransport(int t) { return t == 1; } }
