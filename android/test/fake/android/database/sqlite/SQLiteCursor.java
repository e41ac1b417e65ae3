package android.database.sqlite;
import java.sql.*;
/** Reads on as it is moved, as on a phone: damage shows when it is reached. */
public class SQLiteCursor extends android.database.AbstractCursor {
    private final SQLiteQuery query;
    private final ResultSet rows;
    public SQLiteCursor(SQLiteCursorDriver driver, String table, SQLiteQuery query) {
        this.query = query;
        rows = SQLiteProgram.tried(query.statement::executeQuery);
    }
    private Object value(int i) { return SQLiteProgram.tried(() -> rows.getObject(i + 1)); }
    public boolean moveToNext() { return SQLiteProgram.tried(rows::next); }
    public int getColumnCount() { return SQLiteProgram.tried(() -> rows.getMetaData().getColumnCount()); }
    public String getColumnName(int i) { return SQLiteProgram.tried(() -> rows.getMetaData().getColumnName(i + 1)); }
    public int getType(int i) {
        Object value = value(i);
        return value == null ? FIELD_TYPE_NULL : value instanceof Double ? FIELD_TYPE_FLOAT : value instanceof Number ? FIELD_TYPE_INTEGER : FIELD_TYPE_STRING;
    }
    public long getLong(int i) { return ((Number) value(i)).longValue(); }
    public double getDouble(int i) { return ((Number) value(i)).doubleValue(); }
    public String getString(int i) { return (String) value(i); }
    public void close() { query.close(); }
    public int getCount() { throw new UnsupportedOperationException(); }
    public String[] getColumnNames() { throw new UnsupportedOperationException(); }
    public short getShort(int i) { return (short) getLong(i); }
    public int getInt(int i) { return (int) getLong(i); }
    public float getFloat(int i) { return (float) getDouble(i); }
    public boolean isNull(int i) { return value(i) == null; }
}
