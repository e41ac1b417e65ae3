package com.kestrova.app;

import android.content.Context;
import android.net.Uri;
import android.os.Build;
import java.io.File;
import java.io.FileInputStream;
import java.io.FileNotFoundException;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.InputStream;
import java.util.Map;
import java.util.UUID;
import java.util.concurrent.ConcurrentHashMap;
import org.json.JSONException;
import org.json.JSONObject;

/** Copies for the page, under addresses of its own origin: as texts, photos would be slow. Each can be fetched once. */
final class HostFiles {
    private static final String FOLDER = "/host/files/";

    private final Context context;
    private final Map<String, String> types = new ConcurrentHashMap<String, String>();

    HostFiles(Context context) {
        this.context = context;
        File[] left = folder().listFiles();
        if (left != null) for (File old : left) old.delete();
    }

    private File folder() {
        File folder = new File(context.getCacheDir(), "host-files");
        folder.mkdirs();
        return folder;
    }

    private File make(String id) { return new File(folder(), id); }

    /** What the page gets to know: {address, name}. It gets nothing that it can't read. */
    JSONObject copy(Uri from, String name, String type) throws IOException, JSONException {
        String id = UUID.randomUUID().toString();
        if (type == null) type = "application/octet-stream";
        if (name == null) name = "";
        if (type.matches("image/hei[cf].*") && Build.VERSION.SDK_INT >= 28) {
            Heic.toJpeg(context.getContentResolver(), from, make(id));
            type = "image/jpeg";
            name = name.replaceAll("(?i)\\.hei[cf]$", ".jpg");
        } else write(from, make(id));
        types.put(id, type);
        return new JSONObject().put("address", FOLDER + id).put("name", name);
    }

    private void write(Uri from, File to) throws IOException {
        InputStream content = context.getContentResolver().openInputStream(from);
        if (content == null) throw new FileNotFoundException(String.valueOf(from));
        try {
            FileOutputStream out = new FileOutputStream(to);
            try {
                byte[] piece = new byte[65536];
                for (int count; (count = content.read(piece)) >= 0;) out.write(piece, 0, count);
            } finally {
                out.close();
            }
        } finally {
            content.close();
        }
    }

    /** Null when the path isn't one of these. */
    Site.Answer get(String path) {
        if (path == null) return null;
        if (!path.startsWith(FOLDER)) return KeptFiles.get(context, path);
        String type = types.remove(path.substring(FOLDER.length())); // only names that were given out
        if (type == null) return new Site.Answer(404, "Not Found", "text/plain", null);
        File file = make(path.substring(FOLDER.length()));
        try {
            InputStream content = new FileInputStream(file);
            file.delete(); // what is open can still be read
            return new Site.Answer(200, "OK", type, content);
        } catch (FileNotFoundException e) {
            return new Site.Answer(404, "Not Found", "text/plain", null);
        }
    }
}
