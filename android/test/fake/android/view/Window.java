package android.view;
public class Window {
    public int flags;
    public boolean hasBars = true;
    private final View decor = new View(null) {
        @Override public void setSystemUiVisibility(int hidden) { hasBars = hidden == 0; }
    };
    public View getDecorView() { return decor; }
    public void addFlags(int f) { flags |= f; }
    public void clearFlags(int f) { flags &= ~f; }
}
