package android.content.pm;
public class PackageManager {
    public static class NameNotFoundException extends Exception {}
    public PackageInfo getPackageInfo(String name, int flags) throws NameNotFoundException {
        if (!name.equals("com.kestrova.app") && !fake.Phone.installed.contains(name)) throw new NameNotFoundException();
        PackageInfo p = new PackageInfo();
        p.packageName = name;
        p.versionName = "1.0.0";
        p.versionCode = 1000000;
        return p;
    }
}
