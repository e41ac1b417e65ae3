package android.content;
import android.database.Cursor;
import android.net.Uri;
import java.io.*;
import java.util.*;
/** The phone's photos, by their addresses. */
public class ContentResolver {
    public static final ContentResolver phone = new ContentResolver();
    public final TreeMap<String, byte[]> photos = new TreeMap<>();
    public volatile boolean isFull;
    private static final String ALL = "content://media/external/images/media";
    public String getType(Uri u) { return u.toString().endsWith("heic") ? "image/heic" : "image/jpeg"; }
    public InputStream openInputStream(Uri u) throws FileNotFoundException {
        byte[] b = photos.get(u.toString());
        if (b == null) throw new FileNotFoundException(u.toString());
        return new ByteArrayInputStream(b);
    }
    public OutputStream openOutputStream(Uri u) {
        return new ByteArrayOutputStream() { public void close() { photos.put(u.toString(), toByteArray()); } };
    }
    public Uri insert(Uri all, ContentValues v) { return isFull ? null : Uri.parse(ALL + "/" + (photos.size() + 1)); }
    public int delete(Uri u, String w, String[] a) { return photos.remove(u.toString()) == null ? 0 : 1; }
    public Cursor query(Uri u, String[] columns, String w, String[] a, String order) {
        boolean isOfAll = columns[0].equals("_id");
        return (Cursor) java.lang.reflect.Proxy.newProxyInstance(getClass().getClassLoader(), new Class<?>[] {Cursor.class}, (p, m, args) -> switch (m.getName()) {
            case "moveToFirst" -> !photos.isEmpty();
            case "getString" -> isOfAll ? photos.lastKey().substring(ALL.length() + 1) : "photo.jpg";
            default -> null;
        });
    }
}
