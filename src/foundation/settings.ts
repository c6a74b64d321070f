import { quietly } from "./async/quietly";
import { type Kept, keepValue } from "./keepValue";
import { deviceItem } from "./places";

/** Undefined once the app has started. A setting whose code is loaded only later is then read at once. */
let unread: (() => Promise<unknown>)[] | undefined = [];

/** Keeps what the user has chosen for this device, whoever is signed in. `readSettings` shows what is stored. */
export function keepSetting<Value>(
  key: string,
  parse: (stored: unknown) => Value,
  show: (value: Value) => void,
): Kept<Value> {
  const setting = keepValue(deviceItem(key), parse, show);
  if (unread) unread.push(setting.read);
  else void setting.read();
  return setting;
}

/** The app calls it at its start. Never fails. */
export async function readSettings(): Promise<void> {
  const reads = unread?.map((read) => quietly(read()));
  unread = undefined;
  await Promise.all(reads ?? []);
}
