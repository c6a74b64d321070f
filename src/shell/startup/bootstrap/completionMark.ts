import { chatDbLazy } from "../../../chatdata/db/handle";
import { REGISTRY_VERSION } from "./steps";

/** Kept in the account's chat database, so that it goes when the account's data is wiped. */
export const BOOTSTRAP_COMPLETED_KV_KEY = "bootstrap.completed";

/** The registry version with which the active account last completed the bootstrap; 0 for never. */
export async function readCompletionMark(): Promise<number> {
  try {
    return Number.parseInt((await chatDbLazy.getKv(BOOTSTRAP_COMPLETED_KV_KEY)) ?? "", 10) || 0;
  } catch (error) {
    console.warn("[bootstrap] отметка не прочиталась:", error);
    return 0;
  }
}

export async function writeCompletionMark(): Promise<void> {
  try {
    await chatDbLazy.setKv(BOOTSTRAP_COMPLETED_KV_KEY, String(REGISTRY_VERSION));
  } catch (error) {
    console.warn("[bootstrap] отметка не записалась:", error);
  }
}
