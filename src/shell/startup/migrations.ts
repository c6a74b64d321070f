import { parseJson } from "../../foundation/json";
import { getItem, setItem } from "../../platform/keyValueStore";

/** A change to the installation's stored data that is made once. */
export interface LocalMigration {
  id: string;
  run(): Promise<void>;
}

/** The ids of the applied migrations, in the order in which they were applied. */
const LEDGER_KEY = "localMigrations";

const LOCAL_MIGRATIONS: readonly LocalMigration[] = [];

export function runLocalMigrations(): Promise<void> {
  return runMigrations(LOCAL_MIGRATIONS);
}

/** A migration that fails holds no other back, and is tried again at the next call. */
export async function runMigrations(migrations: readonly LocalMigration[]): Promise<void> {
  const applied = await readLedger();
  for (const { id, run } of migrations) {
    if (applied.includes(id)) continue;
    try {
      await run();
      applied.push(id);
      await setItem(LEDGER_KEY, JSON.stringify(applied));
    } catch (error) {
      console.warn(`[migrate] ${id} не применилась, повтор на следующем старте:`, error);
    }
  }
}

async function readLedger(): Promise<string[]> {
  const stored = parseJson(await getItem(LEDGER_KEY));
  return Array.isArray(stored) && stored.every((id) => typeof id === "string") ? stored : [];
}
