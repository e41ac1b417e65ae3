package android.database.sqlite;
import java.sql.*;
import java.util.*;
/** Before the first row a phone counts them all: damage in any shows then. */
public class SQLiteCursor extends android.database.AbstractCursor {
    private final SQLiteQuery query;
    private final List<Object[]> rows = new ArrayList<>();
    private final String[] names;
    private int at = -1;
    public SQLiteCursor(SQLiteCursorDriver driver, String table, SQLiteQuery query) {
        this.query = query;
        names = SQLiteProgram.tried(() -> {
            ResultSet found = query.statement.executeQuery();
            String[] all = new String[found.getMetaData().getColumnCount()];
            for (int i = 0; i < all.length; i++) all[i] = found.getMetaData().getColumnName(i + 1);
            while (found.next()) {
                Object[] row = new Object[all.length];
                for (int i = 0; i < row.length; i++) row[i] = found.getObject(i + 1);
                rows.add(row);
            }
            return all;
        });
    }
    private Object value(int i) { return rows.get(at)[i]; }
    public boolean moveToNext() { return ++at < rows.size(); }
    public int getColumnCount() { return names.length; }
    public String getColumnName(int i) { return names[i]; }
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
