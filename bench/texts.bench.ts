/*
 * Measures what a text lookup costs, and how long registering and stamping the bundles takes, and
 * passes each figure to `report`. A lookup is timed as a loop of 200,000 calls under `medianMs`,
 * then divided back to one call.
 */
import { it } from "vitest";
import { registerAllBundles } from "../src/foundation/i18n/registerAllBundles";
import type { TextParams } from "../src/foundation/i18n/template";
import { bundleStamp, t } from "../src/foundation/i18n/translate";
import { medianMs, report } from "./report";

const CALLS = 200_000;

async function microsecondsPerCall(key: string, params?: TextParams): Promise<number> {
  // The summed length makes use of every result, and proves that the key gave a text.
  let length = 0;
  const ms = await medianMs(9, () => {
    for (let call = 0; call < CALLS; call++) length += t(key, params)?.length ?? 0;
  });
  if (length === 0) throw new Error(`"${key}" has no text, so nothing was measured.`);
  // A median of 100 ms gives 100 * 1000 / 200,000 = 0.5 µs per call.
  return (ms * 1000) / CALLS;
}

it("measures the cost of a text", { timeout: 60_000 }, async () => {
  const plain = await microsecondsPerCall("chats.title");
  report({ what: "t: a text without braces", value: plain, unit: "µs", limit: 1 });

  const filled = await microsecondsPerCall("gallery.counter", { index: 3, total: 12 });
  report({ what: "t: two placeholders", value: filled, unit: "µs" });

  const plural = await microsecondsPerCall("streak.card.days", { n: 22 });
  report({ what: "t: a plural block of four forms", value: plural, unit: "µs" });

  const startUp = await medianMs(9, () => {
    registerAllBundles();
    bundleStamp();
  });
  report({ what: "registering and stamping both bundles", value: startUp, unit: "ms" });
});
