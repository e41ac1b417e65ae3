package android.media;
public class AudioAttributes {
    public int usage;
    public static class Builder {
        public Builder setContentType(int t) { return this; }
        private final AudioAttributes made = new AudioAttributes();
        public Builder setUsage(int u) { made.usage = u; return this; }
        public AudioAttributes build() { return made; }
    }
}
