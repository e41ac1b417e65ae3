package android.webkit;
public class WebViewClient {
    public WebResourceResponse shouldInterceptRequest(WebView v, WebResourceRequest r) { return null; }
    public boolean shouldOverrideUrlLoading(WebView v, String url) { return false; }
    public void onPageStarted(WebView v, String url, android.graphics.Bitmap icon) {}
    public void onPageFinished(WebView v, String url) {}
    public boolean onRenderProcessGone(WebView v, RenderProcessGoneDetail why) { return false; }
}
