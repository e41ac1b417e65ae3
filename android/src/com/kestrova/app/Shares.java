package com.kestrova.app;

import android.content.Context;
import android.content.Intent;
import android.net.Uri;
import android.os.Parcelable;
import java.util.ArrayList;
import java.util.Collections;
import java.util.List;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;
import org.json.JSONArray;
import org.json.JSONException;
import org.json.JSONObject;

/** What other apps share, copied at once: the right to read it ends soon. "initial" answers what started the app; later ones are events. */
final class Shares implements Bridge.Methods, Bridge.Source {
    private final Context context;
    private final MainThread main;
    private final HostFiles files;
    private final ExecutorService workers = Executors.newSingleThreadExecutor();
    private Bridge.Sink sink;
    private JSONArray started = new JSONArray();

    Shares(Context context, MainThread main, HostFiles files) {
        this.context = context;
        this.main = main;
        this.files = files;
    }

    void startedBy(Intent intent) {
        take(intent, new Bridge.Sink() {
            @Override public void event(Object items) { started = (JSONArray) items; }
        });
    }

    void opened(Intent intent) {
        take(intent, new Bridge.Sink() {
            @Override public void event(Object items) {
                if (sink == null) started = (JSONArray) items; // the page isn't there yet
                else sink.event(items);
            }
        });
    }

    private static List<Parcelable> streams(Intent intent) {
        List<Parcelable> streams = new ArrayList<Parcelable>();
        if (Intent.ACTION_SEND.equals(intent.getAction())) streams.add(intent.getParcelableExtra(Intent.EXTRA_STREAM));
        else if (Intent.ACTION_SEND_MULTIPLE.equals(intent.getAction())) {
            List<Parcelable> several = intent.getParcelableArrayListExtra(Intent.EXTRA_STREAM);
            if (several != null) streams.addAll(several);
        }
        return streams;
    }

    private void take(final Intent intent, final Bridge.Sink then) {
        if (intent == null) return;
        final List<Parcelable> streams = streams(intent);
        if (streams.isEmpty()) return;
        workers.execute(new Runnable() {
            @Override public void run() {
                final JSONArray items = new JSONArray();
                // Only what another app offers: a path could lead to this app's own files.
                for (Parcelable stream : streams) {
                    if (stream instanceof Uri && "content".equals(((Uri) stream).getScheme())) add((Uri) stream, intent, items);
                }
                main.execute(new Runnable() {
                    @Override public void run() { if (items.length() > 0) then.event(items); }
                });
            }
        });
    }

    private void add(Uri stream, Intent intent, JSONArray items) {
        String kind = "image";
        try {
            String type = context.getContentResolver().getType(stream);
            if (type == null) type = String.valueOf(intent.getType());
            String name = "shared." + type.substring(type.indexOf('/') + 1).replace("jpeg", "jpg");
            kind = type.startsWith("image/") ? "image" : type.startsWith("video/") ? "video" : "file";
            items.put(files.copy(stream, name, type).put("type", kind));
        } catch (Exception e) {
            // Taken back by the other app: the page says that there is nothing to open.
            items.put(new JSONObject(Collections.singletonMap("type", kind)));
        }
    }

    @Override public String[] names() { return new String[] {"initial"}; }

    @Override public void call(String method, Object args, final Bridge.Reply reply) {
        workers.execute(new Runnable() { // after what is being copied
            @Override public void run() {
                main.execute(new Runnable() {
                    @Override public void run() {
                        reply.ok(started);
                        started = new JSONArray();
                    }
                });
            }
        });
    }

    @Override public void start(Bridge.Sink to) { sink = to; }

    @Override public void stop() { sink = null; }
}
