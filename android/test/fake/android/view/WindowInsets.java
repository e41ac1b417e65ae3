package android.view;
/** What bars and keyboard cover of the window, in its pixels. */
public final class WindowInsets {
    private final int top, bar, keyboard;
    public WindowInsets(int top, int bar, int keyboard) { this.top = top; this.bar = bar; this.keyboard = keyboard; }
    public int getSystemWindowInsetLeft() { return 0; }
    public int getSystemWindowInsetTop() { return top; }
    public int getSystemWindowInsetRight() { return 0; }
    public int getSystemWindowInsetBottom() { return Math.max(bar, keyboard); }
    public int getStableInsetBottom() { return bar; }
    public WindowInsets consumeSystemWindowInsets() { return this; }
}
