import { nextTurn, now } from "../../platform/clock";

/** Half a frame. */
const SLICE_MS = 8;

let sliceStartedAt = 0;

/** For between the steps of long work: an `await` that waits for no device lets nothing else run. */
export async function yieldIfBusy(): Promise<void> {
  // The clock may have been set back.
  if (Math.abs(now() - sliceStartedAt) < SLICE_MS) return;
  await nextTurn();
  sliceStartedAt = now();
}
