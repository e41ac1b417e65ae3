package com.kestrova.app;

import android.content.Context;
import android.os.Bundle;
import android.os.PowerManager;
import android.speech.tts.TextToSpeech;
import android.speech.tts.UtteranceProgressListener;
import android.speech.tts.Voice;
import java.util.ArrayList;
import java.util.LinkedHashMap;
import java.util.List;
import java.util.Locale;
import java.util.Map;
import org.json.JSONArray;
import org.json.JSONException;
import org.json.JSONObject;

/** "tts_plugin": the phone's speech engine. Each utterance reports one end, with the id that the app gave it. */
final class Speech implements Bridge.Methods {
    private static final long LOOK_EVERY = 1000;
    /** Looks at an engine that says it is silent, until its utterance counts as lost. */
    private static final int PATIENCE = 4;
    /** In milliseconds. Only an engine that never answers uses this up. */
    private static final long LONGEST = 60000;
    /** What the page takes at most to say the first sentence, or the next one. */
    private static final long BETWEEN = 5000;

    private final Context context;
    private final Bridge bridge;
    private final MainThread main;
    private final Sound sound;
    /** A phone that was put away falls asleep before the first word, and says it when somebody wakes it. */
    private final PowerManager.WakeLock awake;
    /** What was set, for the next engine if this one dies. */
    private final Map<String, Object> settings = new LinkedHashMap<String, Object>();
    private Engine engine;
    private String speaking; // the utterance whose end is still due
    private boolean isClosed;
    private int silentLooks;

    Speech(Context context, Bridge bridge, MainThread main, Sound sound) {
        this.context = context;
        this.bridge = bridge;
        this.main = main;
        this.sound = sound;
        awake = ((PowerManager) context.getSystemService(Context.POWER_SERVICE))
                .newWakeLock(PowerManager.PARTIAL_WAKE_LOCK, "kestrova:speech");
        awake.setReferenceCounted(false); // the last time limit counts
        engine = new Engine(null);
    }

    /** An engine takes a while to start, and may be replaced meanwhile. What is asked of it waits. */
    private final class Engine extends UtteranceProgressListener implements TextToSpeech.OnInitListener {
        private List<Runnable> waiting = new ArrayList<Runnable>();
        private boolean works;
        final String name;
        final TextToSpeech tts;

        Engine(String name) {
            tts = name == null ? new TextToSpeech(context, this) : new TextToSpeech(context, this, name);
            this.name = name == null ? tts.getDefaultEngine() : name;
            tts.setOnUtteranceProgressListener(this);
        }

        void whenReady(Runnable work) {
            if (waiting != null) waiting.add(work);
            else work.run();
        }

        // It may be called from inside the constructor, before 'tts' is set, and on any thread.
        @Override public void onInit(final int status) {
            main.execute(new Runnable() {
                @Override public void run() {
                    if (waiting == null) return; // some engines say it twice
                    works = status == TextToSpeech.SUCCESS;
                    List<Runnable> all = waiting;
                    waiting = null;
                    for (Runnable work : all) work.run();
                }
            });
        }

        // These come on the engine's own thread.
        @Override public void onStart(String id) { tell("speak.onStart", id, null); }
        @Override public void onDone(String id) { tell("speak.onComplete", id, null); }
        @Override public void onStop(String id, boolean interrupted) { tell("speak.onCancel", id, null); }
        @Override public void onError(String id) { tell("speak.onError", id, "speech error"); }
        @Override public void onError(String id, int code) { tell("speak.onError", id, "speech error " + code); }
    }

    private void tell(final String callback, final String id, final String message) {
        main.execute(new Runnable() {
            @Override public void run() { report(callback, id, message); }
        });
    }

    private void report(String callback, String id, String message) {
        if (id == null || !id.equals(speaking)) return; // its end was told already
        if (callback.equals("speak.onStart")) silentLooks = 0;
        else setSpeaking(null);
        bridge.callApp("tts_plugin", callback,
                message == null ? Bridge.json("utteranceId", id) : Bridge.json("utteranceId", id, "message", message));
    }

    private void setSpeaking(String id) {
        speaking = id;
        silentLooks = 0;
        main.callOff(look);
        if (id != null) main.later(LOOK_EVERY, look);
        sound.isSpeaking(id != null);
        stayAwake(id == null ? BETWEEN : LONGEST);
    }

    /** The page hears that the phone is being put away, and may have something to say about it. */
    void awaitSentence() { if (speaking == null) stayAwake(BETWEEN); }

    /** What the page has asked for may still come after it has gone. */
    private void stayAwake(long most) { if (!isClosed) awake.acquire(most); }

    /** An engine that dies in the middle of a sentence says nothing any more, not even that. */
    private final Runnable look = new Runnable() {
        @Override public void run() {
            if (speaking == null) return;
            silentLooks = engine.tts.isSpeaking() ? 0 : silentLooks + 1;
            if (silentLooks < PATIENCE) main.later(LOOK_EVERY, this);
            else report("speak.onError", speaking, "the engine fell silent");
        }
    };

    @Override public String[] names() {
        return new String[] {"speak", "stop", "resetSynthesizer", "setLanguage", "setVoice", "setSpeechRate", "setPitch",
            "setVolume", "setEngine", "getVoices", "setSharedInstance"};
    }

    @Override public void call(final String method, final Object args, final Bridge.Reply reply) {
        if (method.equals("setEngine") && !isInstalled(String.valueOf(args))) {
            reply.fail("TTS_ENGINE_MISSING", "There is no speech engine " + args); // Android would take another without a word
            return;
        }
        if (method.equals("setEngine") && !String.valueOf(args).equals(engine.name)) {
            silence();
            settings.remove("setVoice"); // the other engine's
            replaceEngine(String.valueOf(args));
        }
        answer(method, args, reply, true);
    }

    private void answer(final String method, final Object args, final Bridge.Reply reply, final boolean mayReplace) {
        final Engine asked = engine;
        asked.whenReady(new Runnable() {
            @Override public void run() {
                if (asked != engine) {
                    answer(method, args, reply, mayReplace); // replaced meanwhile
                    return;
                }
                Object result = null;
                String problem = "No speech engine";
                if (asked.works) {
                    try {
                        result = work(method, args, asked.tts);
                    } catch (Exception e) {
                        problem = String.valueOf(e);
                    }
                }
                boolean isDead = result == null || method.equals("speak") && result.equals(0);
                if (isDead && mayReplace) {
                    replaceEngine(isInstalled(asked.name) ? asked.name : null);
                    answer(method, args, reply, false);
                } else if (result == null) reply.fail("TTS_FAILED", problem);
                else reply.ok(result);
            }
        });
    }

    private boolean isInstalled(String name) {
        for (TextToSpeech.EngineInfo info : engine.tts.getEngines()) if (info.name.equals(name)) return true;
        return false;
    }

    /** A new engine speaks as the old one did. */
    private void replaceEngine(String name) {
        engine.tts.shutdown();
        final Engine next = engine = new Engine(name);
        next.whenReady(new Runnable() {
            @Override public void run() {
                if (!next.works) return;
                for (Map.Entry<String, Object> setting : new ArrayList<Map.Entry<String, Object>>(settings.entrySet())) {
                    try {
                        work(setting.getKey(), setting.getValue(), next.tts);
                    } catch (Exception e) {
                        // It speaks in its own way, then.
                    }
                }
            }
        });
    }

    private Object work(String method, Object args, TextToSpeech tts) throws Exception {
        if (method.equals("speak")) return speak((JSONObject) args, tts);
        if (method.equals("getVoices")) return voices(tts);
        if (method.equals("stop") || method.equals("resetSynthesizer")) {
            silence();
            return 1;
        }
        if (method.startsWith("set") && !method.equals("setEngine")) {
            if (method.equals("setLanguage")) settings.remove("setVoice");
            settings.put(method, args);
        }
        if (method.equals("setLanguage")) {
            return tts.setLanguage(Locale.forLanguageTag((String) args)) >= TextToSpeech.LANG_AVAILABLE ? 1 : 0;
        }
        if (method.equals("setVoice")) return setVoice((JSONObject) args, tts);
        // The app's 0.5 is natural speed, the engine's is 1.
        if (method.equals("setSpeechRate")) return tts.setSpeechRate(((Number) args).floatValue() * 2) == 0 ? 1 : 0;
        if (method.equals("setPitch")) return tts.setPitch(((Number) args).floatValue()) == 0 ? 1 : 0;
        return 1;
    }

    private int speak(JSONObject args, TextToSpeech tts) throws JSONException {
        String id = args.optString("utteranceId", "utterance");
        silence();
        Object volume = settings.get("setVolume");
        Bundle parameters = new Bundle();
        parameters.putFloat(TextToSpeech.Engine.KEY_PARAM_VOLUME, volume == null ? 1 : ((Number) volume).floatValue());
        setSpeaking(id); // before: a quick engine reports at once
        int answer = tts.speak(args.getString("text"), TextToSpeech.QUEUE_FLUSH, parameters, id);
        if (answer != TextToSpeech.SUCCESS) setSpeaking(null);
        return answer == TextToSpeech.SUCCESS ? 1 : 0;
    }

    /** The engine reports what was stopped late or never: its end is told here. */
    void silence() {
        if (speaking == null) return;
        report("speak.onCancel", speaking, null);
        engine.tts.stop();
    }

    private static int setVoice(JSONObject wanted, TextToSpeech tts) {
        if (tts.getVoices() == null) return 0;
        for (Voice voice : tts.getVoices()) {
            if (voice.getName().equals(wanted.optString("name"))) return tts.setVoice(voice) == TextToSpeech.SUCCESS ? 1 : 0;
        }
        return 0;
    }

    private static JSONArray voices(TextToSpeech tts) throws JSONException {
        if (tts.getVoices() == null) return null; // an engine that has died
        JSONArray list = new JSONArray();
        for (Voice voice : tts.getVoices()) {
            if (voice.getFeatures().contains(TextToSpeech.Engine.KEY_FEATURE_NOT_INSTALLED)) continue;
            String tag = voice.getLocale().toLanguageTag();
            list.put(new JSONObject().put("name", voice.getName()).put("locale", tag).put("language", tag));
        }
        return list;
    }

    /** "com.kestrova.app/tts_engine". */
    final class Engines implements Bridge.Methods {
        @Override public String[] names() { return new String[] {"getEnginesWithLabels"}; }

        @Override public void call(String method, Object args, Bridge.Reply reply) throws Exception {
            JSONArray list = new JSONArray();
            String usual = engine.tts.getDefaultEngine();
            for (TextToSpeech.EngineInfo info : engine.tts.getEngines()) {
                list.put(new JSONObject().put("name", info.name).put("label", info.label).put("isDefault", info.name.equals(usual)));
            }
            reply.ok(list);
        }
    }

    void close() {
        isClosed = true;
        speaking = null; // the engine still reports that it was stopped, and there is no page any more that could hear it
        main.callOff(look);
        engine.tts.shutdown();
        if (awake.isHeld()) awake.release();
    }
}
