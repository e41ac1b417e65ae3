package android.content.res;
public class Resources {
    public Configuration getConfiguration() { Configuration c = new Configuration(); c.fontScale = 1; return c; }
}
