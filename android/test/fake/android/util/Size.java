package android.util;
public final class Size {
    private final int width, height;
    public Size(int w, int h) { width = w; height = h; }
    public int getWidth() { return width; }
    public int getHeight() { return height; }
}
