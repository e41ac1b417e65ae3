package android.os;
public class Build {
    public static final String MANUFACTURER = String.valueOf("Xiaomi"), BRAND = MANUFACTURER, MODEL = String.valueOf("Desk");
    public static class VERSION {
        public static final int SDK_INT = Integer.getInteger("sdk", 35);
        public static final String RELEASE = String.valueOf(SDK_INT - 20);
    }
}
