/*
 * Presents one key of the active account's database as a named place for text.
 */
import type { AccountPlace } from "../../session/account/keepForAccount";
import { getKv, setKv } from "./forwarded";

export const databaseItem = (key: string): AccountPlace => ({
  name: key,
  read: () => getKv(key),
  write: (text) => setKv(key, text),
});
