package android.database.sqlite;
public class SQLiteStatement extends SQLiteProgram {
    SQLiteStatement(java.sql.Connection c, String sql) { super(c, sql); }
    public int executeUpdateDelete() { return tried(statement::executeUpdate); }
}
