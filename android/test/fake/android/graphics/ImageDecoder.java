package android.graphics;
import android.content.ContentResolver;
import android.net.Uri;
import java.io.IOException;
/** A photo is its size, written "8000x6000". */
public final class ImageDecoder {
    public static abstract class Source { String size; }
    public static class ImageInfo {
        private final String[] sides;
        ImageInfo(String size) { sides = size.split("x"); }
        public android.util.Size getSize() { return new android.util.Size(Integer.parseInt(sides[0]), Integer.parseInt(sides[1])); }
    }
    public interface OnHeaderDecodedListener { void onHeaderDecoded(ImageDecoder decoder, ImageInfo info, Source source); }
    private int sample = 1;
    public static Source createSource(ContentResolver resolver, Uri uri) {
        return new Source() {{ try { size = new String(resolver.openInputStream(uri).readAllBytes()); } catch (IOException e) { size = null; } }};
    }
    public static Bitmap decodeBitmap(Source source, OnHeaderDecodedListener listener) throws IOException {
        if (source.size == null) throw new IOException("no photo");
        ImageDecoder decoder = new ImageDecoder();
        ImageInfo info = new ImageInfo(source.size);
        listener.onHeaderDecoded(decoder, info, source);
        return new Bitmap(info.getSize().getWidth() / decoder.sample + "x" + info.getSize().getHeight() / decoder.sample);
    }
    public void setTargetSampleSize(int size) { sample = size; }
    public void setAllocator(int allocator) {}
}
