package android.database.sqlite;
import android.database.*;
import java.sql.*;
/** In one file, by the desk's own SQLite. Opened, read and written as a phone does it. */
public final class SQLiteDatabase {
    public static final int OPEN_READWRITE = 0, NO_LOCALIZED_COLLATORS = 0x10, CREATE_IF_NECESSARY = 0x10000000, ENABLE_WRITE_AHEAD_LOGGING = 0x20000000;
    public interface CursorFactory { Cursor newCursor(SQLiteDatabase db, SQLiteCursorDriver driver, String table, SQLiteQuery query); }
    private final Connection connection;
    private boolean isSuccessful;

    private SQLiteDatabase(Connection c) { connection = c; }

    public static SQLiteDatabase openDatabase(String path, CursorFactory f, int flags, DatabaseErrorHandler handler) {
        if ((flags & CREATE_IF_NECESSARY) == 0 && !new java.io.File(path).exists()) throw new SQLiteException("unable to open database file");
        var db = new SQLiteDatabase(SQLiteProgram.tried(() -> DriverManager.getConnection("jdbc:sqlite:" + path)));
        try {
            // Either looks at the file, so a damaged beginning shows here.
            db.look((flags & ENABLE_WRITE_AHEAD_LOGGING) != 0 ? "PRAGMA journal_mode = WAL" : "PRAGMA schema_version");
            db.execSQL("PRAGMA synchronous = NORMAL");
            return db;
        } catch (SQLiteException e) {
            if (e instanceof SQLiteDatabaseCorruptException) handler.onCorruption(db);
            db.close();
            throw e;
        }
    }

    private int look(String sql) {
        return SQLiteProgram.tried(() -> {
            try (var s = connection.createStatement(); var r = s.executeQuery(sql)) { return r.next() && r.getObject(1) instanceof Number n ? n.intValue() : 0; }
        });
    }
    public void execSQL(String sql) { SQLiteProgram.tried(() -> { try (var s = connection.createStatement()) { return s.execute(sql); } }); }
    public void disableWriteAheadLogging() { look("PRAGMA journal_mode = TRUNCATE"); }
    public int getVersion() { return look("PRAGMA user_version"); }
    public void setForeignKeyConstraintsEnabled(boolean on) { execSQL("PRAGMA foreign_keys = " + on); }
    public SQLiteStatement compileStatement(String sql) { return new SQLiteStatement(connection, sql); }
    public Cursor rawQuery(String sql, String[] texts) { return new SQLiteCursor(null, null, new SQLiteQuery(connection, sql)); }
    public Cursor rawQueryWithFactory(CursorFactory factory, String sql, String[] texts, String table) {
        return factory.newCursor(this, null, table, new SQLiteQuery(connection, sql));
    }
    private void begin(String how) {
        isSuccessful = false;
        execSQL(how);
    }
    public void beginTransaction() { begin("BEGIN EXCLUSIVE"); }
    public void beginTransactionNonExclusive() { begin("BEGIN IMMEDIATE"); }
    public void setTransactionSuccessful() { isSuccessful = true; }
    public void endTransaction() { execSQL(isSuccessful ? "COMMIT" : "ROLLBACK"); }
    public void close() { SQLiteProgram.tried(() -> { connection.close(); return null; }); }
}
