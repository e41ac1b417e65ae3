package com.kestrova.app;

import android.app.Activity;
import android.content.ActivityNotFoundException;
import android.content.ClipData;
import android.content.ClipboardManager;
import android.content.Context;
import android.content.Intent;
import android.content.pm.PackageManager;
import android.net.Uri;
import org.json.JSONObject;

/** "open" {url} answers whether an app took it, "copyText" {text}. */
final class OtherApps implements Bridge.Methods {
    private final Activity activity;

    OtherApps(Activity activity) { this.activity = activity; }

    boolean open(String url) {
        try {
            Intent intent = new Intent(Intent.ACTION_VIEW, Uri.parse(url)).addCategory(Intent.CATEGORY_BROWSABLE);
            if (url.startsWith("tel:")) intent = new Intent(Intent.ACTION_DIAL, Uri.parse(url));
            activity.startActivity(intent);
            return true;
        } catch (ActivityNotFoundException e) {
            return false;
        } catch (RuntimeException e) {
            return false; // an address that may not leave the app, such as "file:", or an app that takes no guests
        }
    }

    @Override public String[] names() { return new String[] {"open", "copyText"}; }

    @Override public void call(String method, Object args, Bridge.Reply reply) throws Exception {
        if (method.equals("open")) reply.ok(open(((JSONObject) args).getString("url")));
        else {
            ClipboardManager clipboard = (ClipboardManager) activity.getSystemService(Context.CLIPBOARD_SERVICE);
            clipboard.setPrimaryClip(ClipData.newPlainText("", ((JSONObject) args).getString("text")));
            reply.ok(null);
        }
    }

    /** "com.kestrova.app/wechat_customer_service". Without WeChat's own kit no chat opens there: the app then opens the link. */
    final class CustomerService implements Bridge.Methods {
        @Override public String[] names() { return new String[] {"isWeChatInstalled", "openCustomerService"}; }

        @Override public void call(String method, Object args, Bridge.Reply reply) {
            reply.ok(method.equals("isWeChatInstalled") && isInstalled("com.tencent.mm"));
        }
    }

    private boolean isInstalled(String name) {
        try {
            activity.getPackageManager().getPackageInfo(name, 0);
            return true;
        } catch (PackageManager.NameNotFoundException e) {
            return false;
        }
    }
}
