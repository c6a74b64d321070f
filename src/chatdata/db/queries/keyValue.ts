import { text } from "../rows/columns";
import type { Sql } from "../sql";

/** Small items that other areas keep under the database's encryption. */
export function keyValueQueries(sql: Sql) {
  return {
    getKv: (key: string) => sql.first((row) => text(row.value), "SELECT value FROM kv WHERE key = ?", [key]),

    setKv: (key: string, value: string) =>
      sql.run("INSERT OR REPLACE INTO kv (key, value) VALUES (?, ?)", [key, value]),

    deleteKv: (key: string) => sql.run("DELETE FROM kv WHERE key = ?", [key]),

    /** The prefix is matched without regard to ASCII case. */
    deleteKvByPrefix: (prefix: string) =>
      sql.run("DELETE FROM kv WHERE key LIKE ? ESCAPE '\\'", [`${prefix.replace(/[\\%_]/g, "\\$&")}%`]),
  };
}
