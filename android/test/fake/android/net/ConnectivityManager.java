package android.net;
public class ConnectivityManager {
    public static class NetworkCallback {
        public void onAvailable(Network n) {}
        public void onLost(Network n) {}
        public void onCapabilitiesChanged(Network n, NetworkCapabilities c) {}
    }
    private boolean isOnline = true;
    private NetworkCallback callback;
    public void setOnline(boolean is) { isOnline = is; if (callback != null) callback.onLost(null); }
    public Network getActiveNetwork() { return isOnline ? new Network() : null; }
    public NetworkCapabilities getNetworkCapabilities(Network n) { return isOnline ? new NetworkCapabilities() : null; }
    public void registerNetworkCallback(NetworkRequest r, NetworkCallback c) { callback = c; }
    public void unregisterNetworkCallback(NetworkCallback c) { callback = null; }
}
