package android.database.sqlite;
import java.sql.*;
/** A statement of the desk's own SQLite, which is the same library as the phone's. */
public abstract class SQLiteProgram {
    final PreparedStatement statement;
    interface Work<T> { T run() throws SQLException; }
    static <T> T tried(Work<T> work) {
        try { return work.run(); } catch (SQLException e) { throw SQLiteException.of(e); }
    }
    SQLiteProgram(Connection c, String sql) { statement = tried(() -> c.prepareStatement(sql)); }
    private void bind(int i, Object value) { tried(() -> { statement.setObject(i, value); return null; }); }
    public void bindNull(int i) { bind(i, null); }
    public void bindLong(int i, long value) { bind(i, value); }
    public void bindDouble(int i, double value) { bind(i, value); }
    public void bindString(int i, String value) { bind(i, value); }
    public void close() { tried(() -> { statement.close(); return null; }); }
}
