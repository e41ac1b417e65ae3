package android.database.sqlite;
public class SQLiteDatabaseCorruptException extends SQLiteException { public SQLiteDatabaseCorruptException(String m) { super(m); } }
