import { modelOf } from "./internal/deviceFacts";
import { isNode } from "./internal/runtime";

const ASKED_KEY = "asked-to-keep-storage";

/**
 * Asks the browser to spare what the app has stored when the disk runs full. Firefox hands the question on to the user,
 * and so hears it only once. The others decide by themselves, and may think better of it another time.
 */
export async function keepStorage(): Promise<void> {
  if (isNode) return;
  if (modelOf(navigator.userAgent).startsWith("Firefox")) {
    if (localStorage.getItem(ASKED_KEY) !== null) return;
    localStorage.setItem(ASKED_KEY, "yes");
  }
  await navigator.storage.persist();
}
