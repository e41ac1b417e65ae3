package android.graphics;
public final class ImageDecoder { // API 28
    public static abstract class Source {}
    public static class ImageInfo { public android.util.Size getSize() { return null; } }
    public interface OnHeaderDecodedListener { void onHeaderDecoded(ImageDecoder decoder, ImageInfo info, Source source); }
    public static Source createSource(android.content.ContentResolver resolver, android.net.Uri uri) { return null; }
    public static Bitmap decodeBitmap(Source source, OnHeaderDecodedListener listener) throws java.io.IOException { return null; }
    public void setTargetSampleSize(int size) {}
    public void setAllocator(int allocator) {}
}
