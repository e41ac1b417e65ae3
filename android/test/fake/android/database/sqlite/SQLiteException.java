package android.database.sqlite;
/** Android tells them apart by their classes. */
public class SQLiteException extends android.database.SQLException {
    private final String message;
    public SQLiteException(String m) { message = m; }
    @Override public String getMessage() { return message; }
    static SQLiteException of(java.sql.SQLException e) {
        return switch (e.getErrorCode() & 0xff) {
            case 11, 26 -> new SQLiteDatabaseCorruptException(e.getMessage());
            case 10 -> new SQLiteDiskIOException(e.getMessage());
            case 13 -> new SQLiteFullException(e.getMessage());
            default -> new SQLiteException(e.getMessage());
        };
    }
}
