/*
 * Runs one prepared statement as often as its owner likes and returns each result as a flat table.
 * A run binds the parameters, steps through the rows while it copies their values, and then resets
 * the statement for the next run, also after an error. Addresses in SQLite's memory are passed as
 * plain numbers. The owner must finalize the statement before it closes the database, and not run
 * it afterwards.
 */
import type { Database, PreparedStatement, Sqlite3Static } from "@evolu/sqlite-wasm";
import type { SqlValue, Table } from "./protocol";

/** SQLite's C functions, without the library's conversion of every argument: they run once a value. */
interface Calls {
  sqlite3_bind_null(statement: number, index: number): number;
  sqlite3_bind_int64(statement: number, index: number, value: bigint): number;
  sqlite3_bind_double(statement: number, index: number, value: number): number;
  sqlite3_bind_text(statement: number, index: number, text: number, bytes: number, free: number): number;
  sqlite3_step(statement: number): number;
  sqlite3_reset(statement: number): number;
  sqlite3_clear_bindings(statement: number): number;
  sqlite3_stmt_status(statement: number, counter: number, reset: number): number;
  sqlite3_column_count(statement: number): number;
  sqlite3_column_type(statement: number, column: number): number;
  sqlite3_column_double(statement: number, column: number): number;
  sqlite3_column_text(statement: number, column: number): number;
  sqlite3_column_bytes(statement: number, column: number): number;
  sqlite3_changes(database: number): number;
  sqlite3_total_changes(database: number): number;
}

/**
 * A character of two units takes 4 bytes, so 3 for each unit are enough.
 */
const MAX_UTF8_BYTES_PER_UNIT = 3;

const encoder = new TextEncoder();
// By default the decoder swallows a byte order mark at the start of a text.
const decoder = new TextDecoder("utf-8", { ignoreBOM: true });

/** A prepared statement that can run any number of times. */
export class Statement {
  private readonly calls: Calls;
  private readonly prepared: PreparedStatement;
  private readonly pointer: number;
  private columns: readonly string[] | undefined;

  constructor(
    private readonly sqlite: Sqlite3Static,
    private readonly database: Database,
    sql: string,
  ) {
    this.calls = sqlite.wasm.exports;
    this.prepared = database.prepare(sql);
    this.pointer = Number(this.prepared.pointer);
  }

  run(params: readonly SqlValue[]): Table {
    const { calls, pointer } = this;
    const database = Number(this.database.pointer);
    const changesBefore = calls.sqlite3_total_changes(database);
    try {
      params.forEach((value, index) => this.check(this.bind(index + 1, value)));
      const values = this.readRows();
      // The count of changes is that of the last statement that made any.
      const hasChanged = calls.sqlite3_total_changes(database) !== changesBefore;
      // After an UPDATE of 3 rows sqlite3_changes still says 3 during a SELECT; the unchanged
      // total turns that into 0.
      const rowsAffected = hasChanged ? calls.sqlite3_changes(database) : 0;
      return { columns: values.length > 0 ? this.columnNames() : [], values, rowsAffected };
    } finally {
      // Without the reset an unfinished query would stay open, and the next bind would be refused.
      calls.sqlite3_reset(pointer);
      // Also frees the bound texts, and leaves no old value to a later run that passes fewer.
      calls.sqlite3_clear_bindings(pointer);
    }
  }

  finalize(): void {
    this.prepared.finalize();
  }

  private check(resultCode: number): void {
    if (resultCode !== 0) this.database.checkRc(resultCode);
  }

  private bind(index: number, value: SqlValue): number {
    const { calls, pointer } = this;
    if (typeof value === "string") {
      const { wasm, capi } = this.sqlite;
      const room = value.length * MAX_UTF8_BYTES_PER_UNIT + 1;
      const text = wasm.alloc(room);
      // The view is taken after the allocation, which can grow the memory and detach older views.
      const { written } = encoder.encodeInto(value, wasm.heap8u().subarray(text, text + room));
      // From here on SQLite owns the text and frees it, even where the binding fails.
      return calls.sqlite3_bind_text(pointer, index, text, written, capi.SQLITE_WASM_DEALLOC);
    }
    if (value === null) return calls.sqlite3_bind_null(pointer, index);
    // So 3 is bound as an integer, but 0.5 and 2 ** 53 as floating point.
    if (Number.isSafeInteger(value)) return calls.sqlite3_bind_int64(pointer, index, BigInt(value));
    return calls.sqlite3_bind_double(pointer, index, value);
  }

  private readRows(): SqlValue[] {
    const { calls, pointer } = this;
    const { SQLITE_ROW, SQLITE_DONE } = this.sqlite.capi;
    const values: SqlValue[] = [];
    let step = calls.sqlite3_step(pointer);
    // Counted after the first step, as that may prepare the statement anew with other columns.
    const width = calls.sqlite3_column_count(pointer);
    for (; step === SQLITE_ROW; step = calls.sqlite3_step(pointer)) {
      for (let column = 0; column < width; column++) values.push(this.readValue(column));
    }
    // The normal end has a code other than 0 too, so it must not reach the check.
    if (step !== SQLITE_DONE) this.check(step);
    return values;
  }

  private readValue(column: number): SqlValue {
    const { calls, pointer } = this;
    const { capi, wasm } = this.sqlite;
    const type = calls.sqlite3_column_type(pointer, column);
    if (type === capi.SQLITE_NULL) return null;
    if (type === capi.SQLITE_INTEGER || type === capi.SQLITE_FLOAT) {
      return calls.sqlite3_column_double(pointer, column);
    }
    // The order matters: this call may convert the value, and the length is that of the converted
    // text. The address holds only until the next step, so the text is decoded at once.
    const text = calls.sqlite3_column_text(pointer, column);
    const bytes = calls.sqlite3_column_bytes(pointer, column);
    return decoder.decode(wasm.heap8u().subarray(text, text + bytes));
  }

  /** SQLite prepares a statement anew when the schema has changed, and `*` may then mean other columns. */
  private columnNames(): readonly string[] {
    const { calls, pointer } = this;
    const { capi } = this.sqlite;
    // The 1 sets the counter back, so that one change of the schema drops the names only once.
    if (calls.sqlite3_stmt_status(pointer, capi.SQLITE_STMTSTATUS_REPREPARE, 1) > 0) this.columns = undefined;
    this.columns ??= Array.from({ length: calls.sqlite3_column_count(pointer) }, (_, column) =>
      capi.sqlite3_column_name(pointer, column),
    );
    return this.columns;
  }
}
