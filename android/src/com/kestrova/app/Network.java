package com.kestrova.app;

import android.util.Base64;
import android.webkit.WebResourceResponse;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;
import java.net.HttpURLConnection;
import java.net.URL;
import java.util.HashMap;
import java.util.HashSet;
import java.util.Iterator;
import java.util.Map;
import java.util.Set;
import java.util.concurrent.ConcurrentHashMap;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;
import org.json.JSONException;
import org.json.JSONObject;

/**
 * Requests to the cloud service: a phone's app sends them without an origin, and a page can't. Streams are handed on piece
 * by piece. "request" {id, url, method, headers, body?: base64} answers {status, headers}; events {id, piece?, end?, error?}.
 */
final class Network implements Bridge.Methods, Bridge.Source {
    private static final int CONNECT_LIMIT = 10000;
    /** The app has limits of its own; this one only frees what hangs for good. */
    private static final int READ_LIMIT = 120000;

    private final MainThread main;
    private final ExecutorService workers = Executors.newCachedThreadPool();
    private final Map<String, HttpURLConnection> open = new ConcurrentHashMap<String, HttpURLConnection>();
    /** Called off while a photo was still on its way here, by its own port. */
    private final Set<String> unwanted = new HashSet<String>();
    private Bridge.Sink sink;

    Network(MainThread main) { this.main = main; }

    @Override public void start(Bridge.Sink to) { sink = to; }

    @Override public void stop() {
        sink = null;
        for (String id : open.keySet()) cancel(id);
        unwanted.clear();
    }

    @Override public String[] names() { return new String[] {"request", "cancel"}; }

    @Override public void call(String method, final Object args, final Bridge.Reply reply) throws Exception {
        final JSONObject request = (JSONObject) args;
        final String id = request.getString("id");
        if (method.equals("cancel")) {
            if (!open.containsKey(id)) unwanted.add(id);
            cancel(id);
            reply.ok(null);
            return;
        }
        if (unwanted.remove(id)) {
            reply.fail("NETWORK", "called off");
            return;
        }
        URL url = new URL(request.getString("url"));
        if (!url.getProtocol().startsWith("http")) throw new IllegalArgumentException(url.getProtocol());
        final HttpURLConnection connection = (HttpURLConnection) url.openConnection(); // connects later
        open.put(id, connection); // now, so that it can be called off at once
        workers.execute(new Runnable() {
            @Override public void run() { fetch(id, connection, request, reply); }
        });
    }

    private void cancel(String id) {
        final HttpURLConnection connection = open.remove(id);
        if (connection == null) return;
        workers.execute(new Runnable() { // closing a secure connection writes to it, which the main thread may not
            @Override public void run() { connection.disconnect(); }
        });
    }

    private void fetch(String id, HttpURLConnection connection, JSONObject request, final Bridge.Reply reply) {
        boolean isAnswered = false;
        try {
            connection.setRequestMethod(request.getString("method"));
            connection.setConnectTimeout(CONNECT_LIMIT);
            connection.setReadTimeout(READ_LIMIT);
            JSONObject headers = request.getJSONObject("headers");
            for (Iterator<?> names = headers.keys(); names.hasNext();) {
                String name = (String) names.next();
                connection.setRequestProperty(name, headers.getString(name));
            }
            if (request.has("body")) {
                byte[] body = Base64.decode(request.getString("body"), Base64.DEFAULT);
                connection.setDoOutput(true);
                connection.setFixedLengthStreamingMode(body.length);
                OutputStream out = connection.getOutputStream();
                out.write(body);
                out.close();
            }
            final JSONObject head = new JSONObject().put("status", connection.getResponseCode()).put("headers", headersOf(connection));
            if (!open.containsKey(id)) return; // called off
            isAnswered = true;
            main.execute(new Runnable() {
                @Override public void run() { reply.ok(head); }
            });
            InputStream in = connection.getResponseCode() < 400 ? connection.getInputStream() : connection.getErrorStream();
            byte[] piece = new byte[65536];
            for (int count; in != null && (count = in.read(piece)) >= 0;) {
                tell(new JSONObject().put("id", id).put("piece", Base64.encodeToString(piece, 0, count, Base64.NO_WRAP)));
            }
            tell(new JSONObject().put("id", id).put("end", true));
        } catch (final Exception e) {
            if (isAnswered) tell(Bridge.json("id", id, "error", String.valueOf(e)));
            else main.execute(new Runnable() {
                @Override public void run() { reply.fail("NETWORK", String.valueOf(e)); }
            });
        } finally {
            open.remove(id);
        }
    }

    private static JSONObject headersOf(HttpURLConnection connection) throws JSONException {
        JSONObject headers = new JSONObject();
        for (int i = 0; connection.getHeaderField(i) != null; i++) {
            String name = connection.getHeaderFieldKey(i);
            if (name == null) continue; // the status line
            String before = headers.optString(name, null);
            headers.put(name, before == null ? connection.getHeaderField(i) : before + ", " + connection.getHeaderField(i));
        }
        return headers;
    }

    private void tell(final JSONObject event) {
        main.execute(new Runnable() {
            @Override public void run() { if (sink != null) sink.event(event); }
        });
    }

    /** The service at the other end of the cable, which Chromium lets no https page reach by itself. */
    static boolean isDesk(String address) { return address.startsWith("http://localhost:"); }

    /** Its own pages, for a frame. */
    static WebResourceResponse page(String address) {
        try {
            HttpURLConnection connection = (HttpURLConnection) new URL(address).openConnection();
            int status = connection.getResponseCode();
            if (status < 200 || status >= 300 && status < 400) throw new IOException("Status " + status); // a WebView takes none
            String type = connection.getContentType() == null ? "text/plain" : connection.getContentType().split(";")[0];
            return new WebResourceResponse(type, "utf-8", status, "Answered", new HashMap<String, String>(),
                    status < 400 ? connection.getInputStream() : connection.getErrorStream());
        } catch (IOException e) {
            return new WebResourceResponse("text/plain", "utf-8", 502, "No answer", new HashMap<String, String>(), null);
        }
    }
}
