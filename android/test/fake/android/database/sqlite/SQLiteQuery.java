package android.database.sqlite;
public class SQLiteQuery extends SQLiteProgram { SQLiteQuery(java.sql.Connection c, String sql) { super(c, sql); } }
