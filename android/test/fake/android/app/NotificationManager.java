package android.app;
public class NotificationManager { public void createNotificationChannel(NotificationChannel c) {} }
