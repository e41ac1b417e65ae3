package com.kestrova.app;

import android.content.ContentResolver;
import android.graphics.Bitmap;
import android.graphics.ImageDecoder;
import android.net.Uri;
import java.io.File;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.OutputStream;

/** The format of many phones' photos, which no browser engine reads. Loaded only where the phone reads it, from Android 9 on. */
final class Heic implements ImageDecoder.OnHeaderDecodedListener {
    /** Larger pictures, in pixels of the longer side, would fill a phone's memory. */
    private static final int LARGEST = 4096;
    private static final int IN_MEMORY = 1; // ImageDecoder.ALLOCATOR_SOFTWARE: it is written to a file, not drawn

    private Heic() {}

    static void toJpeg(ContentResolver resolver, Uri photo, File to) throws IOException {
        Bitmap picture = ImageDecoder.decodeBitmap(ImageDecoder.createSource(resolver, photo), new Heic()); // upright
        OutputStream out = new FileOutputStream(to);
        try {
            if (!picture.compress(Bitmap.CompressFormat.JPEG, 92, out)) throw new IOException("The photo can't be written");
        } finally {
            out.close();
            picture.recycle();
        }
    }

    @Override public void onHeaderDecoded(ImageDecoder decoder, ImageDecoder.ImageInfo info, ImageDecoder.Source source) {
        int longer = Math.max(info.getSize().getWidth(), info.getSize().getHeight());
        decoder.setTargetSampleSize(Math.max(1, (longer + LARGEST - 1) / LARGEST));
        decoder.setAllocator(IN_MEMORY);
    }
}
