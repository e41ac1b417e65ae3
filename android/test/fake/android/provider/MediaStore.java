package android.provider;
public class MediaStore {
    public static class Images { public static class Media { public static final android.net.Uri EXTERNAL_CONTENT_URI = android.net.Uri.parse("content://media/external/images/media"); } }
}
