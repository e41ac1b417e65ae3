package android.database.sqlite;
public class SQLiteDiskIOException extends SQLiteException { public SQLiteDiskIOException(String m) { super(m); } }
