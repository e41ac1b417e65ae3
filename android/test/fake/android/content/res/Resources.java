package android.content.res;
public class Resources {
    public static volatile float fontScale = Float.parseFloat(System.getProperty("fontScale", "1"));
    public boolean getBoolean(int id) { return true; }
    public Configuration getConfiguration() { Configuration c = new Configuration(); c.fontScale = fontScale; return c; }
}
