package com.kestrova.app;

import android.app.Activity;
import android.content.ActivityNotFoundException;
import android.content.ContentResolver;
import android.content.ContentValues;
import android.content.Intent;
import android.database.Cursor;
import android.graphics.Bitmap;
import android.graphics.ImageDecoder;
import android.net.Uri;
import android.os.Build;
import android.provider.MediaStore;
import android.provider.OpenableColumns;
import android.util.Base64;
import java.io.FileNotFoundException;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.OutputStream;
import java.util.UUID;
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
    private final ExecutorService workers = Executors.newSingleThreadExecutor();
    private Bridge.Reply choosing;

    Photos(Activity activity, MainThread main, HostFiles files) {
        this.activity = activity;
        this.main = main;
        this.files = files;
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
        if (code != CHOOSER || choosing == null) return;
        Bridge.Reply reply = choosing;
        choosing = null;
        if (result != Activity.RESULT_OK || data == null || data.getData() == null) reply.ok(null);
        else hand(data.getData(), reply);
    }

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
        String type = activity.getContentResolver().getType(photo);
        String name = nameOf(photo);
        boolean isHeic = type != null && (type.contains("heic") || type.contains("heif"));
        return isHeic && Build.VERSION.SDK_INT >= 28 ? Heic.toJpeg(activity.getContentResolver(), photo, files, name)
                : files.copy(photo, name, type);
    }

    private String nameOf(Uri photo) {
        Cursor about = activity.getContentResolver().query(photo, new String[] {OpenableColumns.DISPLAY_NAME}, null, null, null);
        if (about == null) return "";
        try {
            return about.moveToFirst() ? about.getString(0) : "";
        } finally {
            about.close();
        }
    }

    /** No browser engine reads these. Loaded only where the phone does. */
    private static final class Heic implements ImageDecoder.OnHeaderDecodedListener {
        /** Larger pictures, in pixels of the longer side, would fill a phone's memory. */
        private static final int LARGEST = 4096;

        static JSONObject toJpeg(ContentResolver resolver, Uri photo, HostFiles files, String name) throws IOException, JSONException {
            Bitmap picture = ImageDecoder.decodeBitmap(ImageDecoder.createSource(resolver, photo), new Heic()); // upright
            String id = UUID.randomUUID().toString();
            OutputStream out = new FileOutputStream(files.make(id));
            try {
                picture.compress(Bitmap.CompressFormat.JPEG, 92, out);
            } finally {
                out.close();
                picture.recycle();
            }
            return files.offer(id, name.replaceAll("(?i)\\.hei[cf]$", ".jpg"), "image/jpeg");
        }

        @Override public void onHeaderDecoded(ImageDecoder decoder, ImageDecoder.ImageInfo info, ImageDecoder.Source source) {
            int longer = Math.max(info.getSize().getWidth(), info.getSize().getHeight());
            decoder.setTargetSampleSize(Math.max(1, (longer + LARGEST - 1) / LARGEST));
            decoder.setAllocator(1); // ALLOCATOR_SOFTWARE: it is written to a file, not drawn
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
                    try {
                        answer(reply, new JSONObject().put("success", success), null);
                    } catch (JSONException impossible) {
                        throw new IllegalStateException(impossible);
                    }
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
