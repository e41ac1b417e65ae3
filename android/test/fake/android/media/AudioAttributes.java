package android.media;
public class AudioAttributes {
    public static class Builder {
        public Builder setContentType(int t) { return this; }
        public Builder setUsage(int u) { return this; }
        public AudioAttributes build() { return new AudioAttributes(); }
    }
}
