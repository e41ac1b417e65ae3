package android.util;
public class Log { public static int i(String tag, String line) { fake.Phone.log.add(tag + " " + line); return 0; } }
