package com.kestrova.app;

import android.content.Context;
import android.database.Cursor;
import android.database.DatabaseErrorHandler;
import android.database.sqlite.SQLiteCursor;
import android.database.sqlite.SQLiteCursorDriver;
import android.database.sqlite.SQLiteDatabase;
import android.database.sqlite.SQLiteDatabaseCorruptException;
import android.database.sqlite.SQLiteException;
import android.database.sqlite.SQLiteProgram;
import android.database.sqlite.SQLiteQuery;
import android.database.sqlite.SQLiteStatement;
import java.io.File;
import java.io.IOException;
import java.util.Iterator;
import java.util.Map;
import java.util.concurrent.ConcurrentHashMap;
import java.util.regex.Matcher;
import java.util.regex.Pattern;
import org.json.JSONArray;
import org.json.JSONException;
import org.json.JSONObject;

/**
 * "transact" {path, schema, statements}, "close", "exists", "delete" {path}: the app's databases, in the phone's own SQLite. A
 * phone that is nearly full deletes what pages have stored, and never these.
 */
final class KeptDatabases extends DiskWork {
    private static final Pattern TABLE = Pattern.compile("^CREATE TABLE (\\w+)");
    /** Else each opening would write, and fail on damage that no row of the app's has. */
    private static final int PLAIN = SQLiteDatabase.OPEN_READWRITE | SQLiteDatabase.NO_LOCALIZED_COLLATORS;
    /** Android's own would delete a damaged database, with all that can still be read. */
    private static final DatabaseErrorHandler LEAVE_IT = new DatabaseErrorHandler() {
        @Override public void onCorruption(SQLiteDatabase database) {}
    };
    /** They outlive the window, which the system may make anew. */
    private static final Map<File, SQLiteDatabase> OPEN = new ConcurrentHashMap<File, SQLiteDatabase>();

    private final Context context;

    KeptDatabases(Context context, MainThread main) {
        super(main);
        this.context = context;
    }

    @Override public String[] names() { return new String[] {"transact", "close", "exists", "delete"}; }

    @Override Object work(String method, JSONObject args) throws Exception {
        File file = KeptFiles.within(new File(context.getFilesDir(), "databases"), args.getString("path"));
        if (method.equals("exists")) return file.exists() || mended(file).exists();
        if (method.equals("transact")) return transact(file, args.getJSONArray("schema"), args.getJSONArray("statements"));
        close(file);
        if (method.equals("delete")) {
            delete(mending(file));
            delete(mended(file));
            delete(file);
        }
        return null;
    }

    /** Answers {results, wasDamaged}. */
    private JSONObject transact(File file, JSONArray schema, JSONArray statements) throws IOException, JSONException {
        try {
            return new JSONObject().put("results", run(opened(file, schema), statements));
        } catch (SQLiteDatabaseCorruptException e) {
            mend(file, schema);
            return new JSONObject().put("results", run(opened(file, schema), statements)).put("wasDamaged", true);
        }
    }

    private SQLiteDatabase opened(File file, JSONArray schema) throws IOException, JSONException {
        SQLiteDatabase database = OPEN.get(file);
        if (database != null) return database;
        if (mended(file).exists()) takeMended(file); // the phone ended the app just before
        try {
            database = open(file, schema, PLAIN | SQLiteDatabase.ENABLE_WRITE_AHEAD_LOGGING);
        } catch (SQLiteException e) {
            if (!isFull(e)) throw e;
            database = open(file, schema, PLAIN); // without room for a log it can still be read
        }
        OPEN.put(file, database);
        return database;
    }

    private static SQLiteDatabase open(File file, JSONArray schema, int ways) throws IOException, JSONException {
        KeptFiles.makeFolderOf(file);
        SQLiteDatabase database = SQLiteDatabase.openDatabase(file.getPath(), null, ways | SQLiteDatabase.CREATE_IF_NECESSARY, LEAVE_IT);
        boolean isReady = false;
        try {
            database.execSQL("PRAGMA synchronous = FULL"); // some phones write later: an empty battery would take what was saved
            if (database.getVersion() == 0) {
                boolean isDone = false;
                database.beginTransaction();
                try {
                    for (int i = 0; i < schema.length(); i++) database.execSQL(schema.getString(i));
                    isDone = true;
                } finally {
                    end(database, isDone);
                }
            }
            database.setForeignKeyConstraintsEnabled(true);
            isReady = true;
            return database;
        } finally {
            if (!isReady) database.close();
        }
    }

    private static void close(File file) {
        SQLiteDatabase database = OPEN.remove(file);
        if (database == null) return;
        try {
            database.disableWriteAheadLogging(); // else a full phone couldn't open it again
        } catch (SQLiteException e) {
            // It has no room even now, or is damaged.
        }
        database.close();
    }

    private static void delete(File file) throws IOException {
        // The last one first: what is left of an interrupted deletion is a database without its log, never a log without one.
        for (String ending : new String[] {"-journal", "-wal", "-shm", ""}) KeptFiles.delete(new File(file + ending));
    }

    private static JSONArray run(SQLiteDatabase database, JSONArray statements) throws JSONException {
        JSONArray results = new JSONArray();
        boolean isDone = false;
        database.beginTransactionNonExclusive();
        try {
            for (int i = 0; i < statements.length(); i++) {
                JSONObject statement = statements.getJSONObject(i);
                JSONArray values = statement.optJSONArray("values");
                String sql = statement.getString("sql");
                boolean reads = sql.startsWith("SELECT");
                results.put(new JSONObject().put("rows", reads ? read(database, sql, values) : new JSONArray())
                        .put("changes", reads ? 0 : change(database, sql, values)));
            }
            isDone = true;
        } finally {
            end(database, isDone);
        }
        return results;
    }

    private static void end(SQLiteDatabase database, boolean isDone) {
        if (isDone) database.setTransactionSuccessful();
        try {
            database.endTransaction();
        } catch (SQLiteException e) {
            // On a full phone SQLite has undone it already: what is told is why.
            if (isDone) throw e;
        }
    }

    private static int change(SQLiteDatabase database, String sql, JSONArray values) throws JSONException {
        SQLiteStatement statement = database.compileStatement(sql);
        try {
            bind(statement, values);
            return statement.executeUpdateDelete();
        } finally {
            statement.close();
        }
    }

    private static JSONArray read(SQLiteDatabase database, String sql, final JSONArray values) throws JSONException {
        // Any other way would make texts of all values.
        Cursor found = database.rawQueryWithFactory(new SQLiteDatabase.CursorFactory() {
            @Override public Cursor newCursor(SQLiteDatabase database, SQLiteCursorDriver driver, String table, SQLiteQuery query) {
                bind(query, values);
                return new SQLiteCursor(driver, table, query);
            }
        }, sql, null, null);
        try {
            JSONArray rows = new JSONArray();
            while (found.moveToNext()) rows.put(row(found));
            return rows;
        } finally {
            found.close();
        }
    }

    private static JSONObject row(Cursor found) throws JSONException {
        JSONObject row = new JSONObject();
        for (int i = 0; i < found.getColumnCount(); i++) row.put(found.getColumnName(i), value(found, i));
        return row;
    }

    private static Object value(Cursor found, int column) {
        switch (found.getType(column)) {
            case Cursor.FIELD_TYPE_NULL: return JSONObject.NULL;
            case Cursor.FIELD_TYPE_INTEGER: return found.getLong(column);
            case Cursor.FIELD_TYPE_FLOAT: return found.getDouble(column);
            default: return found.getString(column);
        }
    }

    private static void bind(SQLiteProgram statement, JSONArray values) {
        for (int i = 0; values != null && i < values.length(); i++) {
            Object value = values.opt(i);
            if (value instanceof Double) statement.bindDouble(i + 1, (Double) value);
            else if (value instanceof Number) statement.bindLong(i + 1, ((Number) value).longValue());
            else if (value instanceof String) statement.bindString(i + 1, (String) value);
            else statement.bindNull(i + 1);
        }
    }

    private static File mending(File file) { return new File(file + "-mending"); }

    /** Whole, and to take the place of the damaged one. */
    private static File mended(File file) { return new File(file + "-mended"); }

    private static void takeMended(File file) throws IOException {
        delete(file);
        if (!mended(file).renameTo(file)) throw new IOException("Not mended");
    }

    /** Makes a damaged database anew, of the rows that can still be read. It stays until the new one is whole. */
    private static void mend(File file, JSONArray schema) throws IOException, JSONException {
        close(file);
        File mending = mending(file);
        delete(mending);
        SQLiteDatabase made = open(mending, schema, PLAIN); // without a log beside it, which a full phone might not write back
        try {
            made.setForeignKeyConstraintsEnabled(false); // a row may have lost the one that it belongs to
            boolean isDone = false;
            made.beginTransaction();
            try {
                copyReadable(file, made, schema);
                isDone = true;
            } finally {
                end(made, isDone);
            }
        } finally {
            made.close();
        }
        if (!mending.renameTo(mended(file))) throw new IOException("Not mended");
        delete(mending); // what SQLite has left beside it
        takeMended(file);
    }

    private static void copyReadable(File file, SQLiteDatabase made, JSONArray schema) throws JSONException {
        SQLiteDatabase damaged;
        try {
            damaged = SQLiteDatabase.openDatabase(file.getPath(), null, PLAIN, LEAVE_IT);
        } catch (SQLiteException e) {
            return; // nothing of it
        }
        try {
            for (int i = 0; i < schema.length(); i++) {
                Matcher table = TABLE.matcher(schema.getString(i));
                if (!table.find()) continue;
                // From the first row down to the damage, and from the last one up to it.
                copyRows(damaged, made, table.group(1), "> ? ORDER BY rowid ASC", Long.MIN_VALUE);
                copyRows(damaged, made, table.group(1), "< ? ORDER BY rowid DESC", Long.MAX_VALUE);
            }
        } finally {
            damaged.close();
        }
    }

    private static void copyRows(SQLiteDatabase damaged, SQLiteDatabase made, String table, String order, long start) throws JSONException {
        // One by one: Android reads all that a statement finds before it gives the first row.
        String next = "SELECT rowid AS place, * FROM " + table + " WHERE rowid " + order + " LIMIT 1";
        for (JSONObject row; (row = readable(damaged, next, start)) != null;) {
            start = ((Number) row.remove("place")).longValue();
            StringBuilder columns = new StringBuilder(), places = new StringBuilder();
            JSONArray values = new JSONArray();
            for (Iterator<?> names = row.keys(); names.hasNext();) {
                String name = (String) names.next();
                columns.append(values.length() > 0 ? ", " : "").append(name);
                places.append(values.length() > 0 ? ", ?" : "?");
                values.put(row.get(name));
            }
            change(made, "INSERT OR IGNORE INTO " + table + " (" + columns + ") VALUES (" + places + ")", values);
        }
    }

    /** Null at the end, and at the damage. */
    private static JSONObject readable(SQLiteDatabase damaged, String next, long after) throws JSONException {
        try {
            return read(damaged, next, new JSONArray().put(after)).optJSONObject(0);
        } catch (SQLiteException e) {
            return null;
        }
    }
}
