package android.accessibilityservice;
public class AccessibilityServiceInfo {
    private final String id;
    private final boolean isOfSystem;
    public AccessibilityServiceInfo(String i, boolean s) { id = i; isOfSystem = s; }
    public String getId() { return id; }
    public android.content.pm.ResolveInfo getResolveInfo() {
        var r = new android.content.pm.ResolveInfo();
        r.serviceInfo = new android.content.pm.ServiceInfo();
        r.serviceInfo.applicationInfo = new android.content.pm.ApplicationInfo();
        r.serviceInfo.applicationInfo.flags = isOfSystem ? 1 : 0;
        return r;
    }
}
