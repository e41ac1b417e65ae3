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

/**
 * What other apps share, copied at once: the right to read it ends soon. "initial" answers what started the app; later ones are
 * events, each after an empty one that says that something is coming.
 */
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
        if (sink != null && !streams(intent).isEmpty()) sink.event(new JSONArray()); // it may lie in the other app's cloud
        take(intent, new Bridge.Sink() {
            @Override public void event(Object items) {
                if (sink == null) started = (JSONArray) items; // the page isn't there yet
                else sink.event(items);
            }
        });
    }

    private static List<Parcelable> streams(Intent intent) {
        List<Parcelable> streams = new ArrayList<Parcelable>();
        try {
            if (Intent.ACTION_SEND.equals(intent.getAction())) streams.add(intent.getParcelableExtra(Intent.EXTRA_STREAM));
            else if (Intent.ACTION_SEND_MULTIPLE.equals(intent.getAction())) {
                List<Parcelable> several = intent.getParcelableArrayListExtra(Intent.EXTRA_STREAM);
                if (several != null) streams.addAll(several);
            }
        } catch (RuntimeException e) {
            streams.add(null); // some apps add things of their own that no other can read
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
                for (Parcelable stream : streams) add(stream, intent, items);
                main.execute(new Runnable() {
                    @Override public void run() { then.event(items); }
                });
            }
        });
    }

    private void add(Parcelable shared, Intent intent, JSONArray items) {
        String kind = "image";
        try {
            Uri stream = (Uri) shared;
            // Only what another app offers: a path could lead to this app's own files.
            if (!"content".equals(stream.getScheme())) throw new SecurityException(stream.getScheme());
            String type = context.getContentResolver().getType(stream);
            if (type == null) type = String.valueOf(intent.getType());
            String name = "shared." + type.substring(type.indexOf('/') + 1).replace("jpeg", "jpg");
            kind = type.startsWith("image/") ? "image" : type.startsWith("video/") ? "video" : "file";
            items.put(files.copy(stream, name, type).put("type", kind));
        } catch (Exception e) {
            // Nothing that can be read, or taken back by the other app: the page says that there is nothing to open.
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
