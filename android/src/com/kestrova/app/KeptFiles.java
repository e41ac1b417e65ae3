package com.kestrova.app;

import android.content.Context;
import android.util.Base64;
import java.io.File;
import java.io.FileInputStream;
import java.io.FileOutputStream;
import java.io.IOException;
import org.json.JSONException;
import org.json.JSONObject;

/**
 * "all", "write" {path, content}, "delete" {path}: photos and lists that must last. The page reads them under addresses of its
 * own. A phone that is nearly full deletes what pages have stored, and never these.
 */
final class KeptFiles extends DiskWork {
    private static final String ADDRESS = "/host/kept";

    private final Context context;

    KeptFiles(Context context, MainThread main) {
        super(main);
        this.context = context;
    }

    @Override public String[] names() { return new String[] {"all", "write", "delete"}; }

    @Override Object work(String method, JSONObject args) throws Exception {
        File folder = new File(context.getFilesDir(), "kept");
        if (method.equals("all")) {
            JSONObject sizes = new JSONObject();
            list(folder, "", sizes);
            return sizes;
        }
        File file = within(folder, args.getString("path"));
        if (method.equals("write")) write(file, Base64.decode(args.getString("content"), Base64.DEFAULT));
        else delete(file);
        return null;
    }

    /** Paths hold names that come from a server. */
    static File within(File folder, String path) throws IOException {
        File file = new File(folder, path);
        if (file.getCanonicalPath().startsWith(folder.getCanonicalPath() + "/")) return file;
        throw new IOException("Not among the app's own files");
    }

    private static void list(File folder, String path, JSONObject sizes) throws JSONException {
        File[] files = folder.listFiles();
        if (files == null) return;
        for (File file : files) {
            if (file.isDirectory()) list(file, path + "/" + file.getName(), sizes);
            else if (file.getName().endsWith(UNFINISHED)) file.delete();
            else sizes.put(path + "/" + file.getName(), file.length());
        }
    }

    private static final String UNFINISHED = ".unfinished";

    /** Whoever reads it finds the old content or the new, whenever the phone ends the app or its battery. */
    private static void write(File file, byte[] content) throws IOException {
        makeFolderOf(file);
        File whole = new File(file + UNFINISHED);
        try {
            FileOutputStream out = new FileOutputStream(whole);
            try {
                out.write(content);
                out.getFD().sync();
            } finally {
                out.close();
            }
            if (!whole.renameTo(file)) throw new IOException("Not written: " + file.getName());
        } finally {
            whole.delete();
        }
    }

    /** Java doesn't say why it couldn't: nearly always there is no room. */
    static void makeFolderOf(File file) throws IOException {
        File folder = file.getParentFile();
        if (!folder.mkdirs() && !folder.isDirectory()) throw new IOException("ENOSPC: no room for " + folder.getName());
    }

    /** A file, or a folder with all that is in it. */
    static void delete(File file) throws IOException {
        File[] files = file.listFiles();
        if (files != null) for (File one : files) delete(one);
        if (!file.delete() && file.exists()) throw new IOException("Not deleted: " + file.getName());
    }

    /** Null when the path isn't one of these. */
    static Site.Answer get(Context context, String path) {
        if (!path.startsWith(ADDRESS + "/")) return null;
        try {
            File file = within(new File(context.getFilesDir(), "kept"), path.substring(ADDRESS.length()));
            return new Site.Answer(200, "OK", Site.mime(file.getName()), new FileInputStream(file));
        } catch (IOException e) {
            return new Site.Answer(404, "Not Found", "text/plain", null);
        }
    }
}
