package android.graphics;
import java.io.*;
public final class Bitmap {
    public enum CompressFormat { JPEG }
    private final String size;
    Bitmap(String s) { size = s; }
    public boolean compress(CompressFormat f, int quality, OutputStream out) {
        try { out.write((f + " " + size).getBytes()); } catch (IOException e) { return false; }
        return true;
    }
    public void recycle() {}
}
