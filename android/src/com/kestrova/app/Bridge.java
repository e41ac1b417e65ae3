package com.kestrova.app;

import java.util.HashMap;
import java.util.HashSet;
import java.util.Map;
import java.util.Set;
import org.json.JSONArray;
import org.json.JSONException;
import org.json.JSONObject;

/**
 * Carries the app's channels as JSON texts. Knows nothing of Android; runs on one thread.
 *
 * From the page:  {"id":1,"channel":"tts_plugin","method":"speak","args":...}     on event channels "listen" and "cancel"
 * To the page:    {"id":1,"result":...}   {"id":1,"error":{"code":"...","message":"..."}}
 *                 {"channel":"...","event":...}   {"channel":"...","call":"onDeepLink","args":...}
 */
final class Bridge {
    interface Out { void send(String json); }

    interface Reply {
        void ok(Object result);
        void fail(String code, String message);
    }

    /** Answers the methods that it names. What nobody names stays with the page. */
    interface Methods {
        String[] names();
        void call(String method, Object args, Reply reply) throws Exception;
    }

    interface Sink { void event(Object data); }

    interface Source {
        void start(Sink sink) throws Exception;
        void stop();
    }

    private final Out out;
    private final Map<String, Methods> methods = new HashMap<String, Methods>();
    private final Map<String, Source> sources = new HashMap<String, Source>();
    private final Set<String> running = new HashSet<String>();
    private int page; // answers and events for a page that has gone are dropped

    Bridge(Out out) { this.out = out; }

    void provide(String channel, Methods m) { methods.put(channel, m); }
    void provideEvents(String channel, Source s) { sources.put(channel, s); }

    /** Calls the app. */
    void callApp(String channel, String method, Object args) {
        send("channel", channel, "call", method, "args", args);
    }

    /** One message from the page. Never throws: whatever goes wrong becomes an answer. */
    void receive(String json) {
        JSONObject m;
        long id;
        try {
            m = new JSONObject(json);
            id = m.getLong("id");
        } catch (JSONException e) {
            return; // there is no id to answer to
        }
        Reply reply = new OneReply(id);
        String channel = m.optString("channel");
        String method = m.optString("method");
        try {
            if (channel.equals("host")) reply.ok(offer());
            else if (sources.containsKey(channel) && method.equals("listen")) {
                stop(channel);
                running.add(channel);
                sources.get(channel).start(sink(channel));
                reply.ok(null);
            } else if (sources.containsKey(channel) && method.equals("cancel")) {
                stop(channel);
                reply.ok(null);
            } else if (methods.containsKey(channel)) methods.get(channel).call(method, m.opt("args"), reply);
            else reply.fail("MISSING_PLUGIN", channel + " " + method);
        } catch (Unavailable e) {
            running.remove(channel);
            reply.fail("UNAVAILABLE", e.getMessage());
        } catch (SecurityException e) {
            stop(channel);
            reply.fail("PERMISSION_DENIED", String.valueOf(e.getMessage()));
        } catch (Exception e) {
            stop(channel);
            reply.fail("HOST_ERROR", String.valueOf(e));
        }
    }

    /** The page went away (reload, navigation, crash, shutdown): nobody listens any more. */
    void reset() {
        page++;
        for (String channel : sources.keySet()) stop(channel);
    }

    private JSONObject offer() throws JSONException {
        JSONObject names = new JSONObject();
        for (Map.Entry<String, Methods> m : methods.entrySet()) {
            JSONArray list = new JSONArray();
            for (String name : m.getValue().names()) list.put(name);
            names.put(m.getKey(), list);
        }
        JSONArray events = new JSONArray();
        for (String channel : sources.keySet()) events.put(channel);
        return new JSONObject().put("methods", names).put("events", events);
    }

    private void stop(String channel) {
        if (running.remove(channel)) sources.get(channel).stop();
    }

    private Sink sink(final String channel) {
        return new Sink() {
            @Override public void event(Object data) {
                if (running.contains(channel)) send("channel", channel, "event", data);
            }
        };
    }

    private void send(Object... pairs) { out.send(json(pairs).toString()); }

    /** Of names and values in turn. */
    static JSONObject json(Object... pairs) {
        try {
            JSONObject made = new JSONObject();
            for (int i = 0; i < pairs.length; i += 2) {
                made.put((String) pairs[i], pairs[i + 1] == null ? JSONObject.NULL : pairs[i + 1]);
            }
            return made;
        } catch (JSONException e) {
            throw new IllegalArgumentException(e); // a NaN: the sender's fault
        }
    }

    /** The phone lacks it (no barometer, no speech engine). */
    static final class Unavailable extends Exception {
        Unavailable(String what) { super(what); }
    }

    private final class OneReply implements Reply {
        private final long id;
        private final int askedBy = page;
        private boolean done;

        OneReply(long id) { this.id = id; }

        @Override public void ok(Object result) { answer("result", result); }

        @Override public void fail(String code, String message) { answer("error", json("code", code, "message", message)); }

        private void answer(String kind, Object value) {
            if (done || askedBy != page) return;
            done = true;
            send("id", id, kind, value);
        }
    }
}
