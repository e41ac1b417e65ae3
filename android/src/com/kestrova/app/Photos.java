package com.kestrova.app;

import android.app.Activity;
import android.content.ActivityNotFoundException;
import android.content.ContentResolver;
import android.content.ContentValues;
import android.content.Intent;
import android.database.Cursor;
import android.net.Uri;
import android.os.Build;
import android.provider.MediaStore;
import android.provider.OpenableColumns;
import android.util.Base64;
import java.io.FileNotFoundException;
import java.io.IOException;
import java.io.OutputStream;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;
import org.json.JSONException;
import org.json.JSONObject;

/** "pick" and "newest" answer {address, name}, or null when there is none. */
final class Photos implements Bridge.Methods {
    private static final int CHOOSER = 2;

    private final Activity activity;
    private final MainThread main;
    private final HostFiles files;
    private final Shares shares;
    private final ExecutorService workers = Executors.newSingleThreadExecutor();
    private Bridge.Reply choosing;

    Photos(Activity activity, MainThread main, HostFiles files, Shares shares) {
        this.activity = activity;
        this.main = main;
        this.files = files;
        this.shares = shares;
    }

    @Override public String[] names() { return new String[] {"pick", "newest"}; }

    @Override public void call(String method, Object args, Bridge.Reply reply) {
        if (method.equals("newest")) hand(null, reply);
        else {
            if (choosing != null) choosing.ok(null); // that chooser has gone unseen
            choosing = reply;
            try {
                activity.startActivityForResult(new Intent(Intent.ACTION_GET_CONTENT).setType("image/*")
                        .addCategory(Intent.CATEGORY_OPENABLE), CHOOSER);
            } catch (ActivityNotFoundException e) {
                choosing = null;
                reply.fail("NO_CHOOSER", String.valueOf(e));
            }
        }
    }

    /** A chooser that was left answers, too. */
    void chosen(int code, int result, Intent data) {
        if (code != CHOOSER) return;
        Uri photo = result == Activity.RESULT_OK && data != null ? data.getData() : null;
        Bridge.Reply reply = choosing;
        choosing = null;
        if (reply != null && photo == null) reply.ok(null);
        else if (reply != null) hand(photo, reply);
        // Behind the chooser the system has ended the app, or its page: what was chosen comes as if it had been shared.
        else if (photo != null) shares.opened(new Intent(Intent.ACTION_SEND).putExtra(Intent.EXTRA_STREAM, photo));
    }

    /** The page that asked has gone. */
    void reset() { choosing = null; }

    /** Copies a photo for the page: the newest one, if none is named. */
    private void hand(final Uri photo, final Bridge.Reply reply) {
        workers.execute(new Runnable() {
            @Override public void run() {
                Object found;
                String problem = null;
                try {
                    Uri which = photo == null ? newest() : photo;
                    found = which == null ? null : copy(which);
                } catch (Exception e) {
                    found = null;
                    problem = String.valueOf(e);
                }
                answer(reply, found, problem);
            }
        });
    }

    private void answer(final Bridge.Reply reply, final Object result, final String problem) {
        main.execute(new Runnable() {
            @Override public void run() {
                if (problem == null) reply.ok(result);
                else reply.fail("PHOTO_FAILED", problem);
            }
        });
    }

    private Uri newest() {
        Uri all = MediaStore.Images.Media.EXTERNAL_CONTENT_URI;
        Cursor photos = activity.getContentResolver().query(all, new String[] {"_id"}, null, null, "date_added DESC, _id DESC");
        if (photos == null) return null;
        try {
            return photos.moveToFirst() ? Uri.withAppendedPath(all, photos.getString(0)) : null;
        } finally {
            photos.close();
        }
    }

    private JSONObject copy(Uri photo) throws IOException, JSONException {
        return files.copy(photo, nameOf(photo), activity.getContentResolver().getType(photo));
    }

    /** Some apps don't tell it, each in its own way. */
    private String nameOf(Uri photo) {
        Cursor about = null;
        try {
            about = activity.getContentResolver().query(photo, new String[] {OpenableColumns.DISPLAY_NAME}, null, null, null);
            return about != null && about.moveToFirst() ? about.getString(0) : "";
        } catch (RuntimeException e) {
            return "";
        } finally {
            if (about != null) about.close();
        }
    }

    /** "kestrova/image_saver". */
    final class Saver implements Bridge.Methods {
        @Override public String[] names() { return new String[] {"saveImageToGallery"}; }

        @Override public void call(String method, Object args, final Bridge.Reply reply) {
            final JSONObject image = (JSONObject) args;
            workers.execute(new Runnable() {
                @Override public void run() {
                    boolean success;
                    try {
                        success = save(Base64.decode(image.getString("imageBytes"), Base64.DEFAULT),
                                image.getString("fileName"), image.getString("mimeType"));
                    } catch (Exception e) {
                        success = false; // full, or not allowed: the app says so
                    }
                    answer(reply, Bridge.json("success", success), null);
                }
            });
        }
    }

    private boolean save(byte[] bytes, String name, String type) throws IOException {
        ContentResolver resolver = activity.getContentResolver();
        ContentValues about = new ContentValues();
        about.put("_display_name", name);
        about.put("mime_type", type);
        if (Build.VERSION.SDK_INT >= 29) about.put("relative_path", "Pictures/Kestrova");
        Uri place = resolver.insert(MediaStore.Images.Media.EXTERNAL_CONTENT_URI, about);
        if (place == null) return false;
        boolean isWhole = false;
        try {
            OutputStream out = resolver.openOutputStream(place);
            if (out == null) throw new FileNotFoundException(String.valueOf(place));
            try {
                out.write(bytes);
            } finally {
                out.close();
            }
            isWhole = true;
        } finally {
            if (!isWhole) resolver.delete(place, null, null); // no half picture in the album
        }
        return true;
    }
}
