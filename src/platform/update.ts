import { isNode } from "./internal/runtime";

/** The build puts a hash of the whole app into the name of this script. */
const APP_SCRIPT = 'script[src^="/assets/"]';

/**
 * Loads the page anew if the server has another build by now than the one that runs here. That ends calls and uploads
 * and drops what is being typed, so only the user may ask for it. Fails without a connection.
 */
export async function reloadIfUpdated(): Promise<void> {
  const script = isNode ? null : document.querySelector(APP_SCRIPT)?.getAttribute("src");
  if (!script) return;
  const page = await fetch("/", { cache: "no-store" });
  if (page.ok && !(await page.text()).includes(script)) location.reload();
}
