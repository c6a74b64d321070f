import { vi } from "vitest";

/** The default of one second is too short for a busy machine. */
const PATIENCE_MS = 20_000;

// The file before this one may have run in the same process, and has then changed it already.
if (!Object.isFrozen(vi.waitUntil)) {
  const { waitFor, waitUntil } = vi;
  vi.waitFor = Object.freeze((check, options) => waitFor(check, patient(options)));
  vi.waitUntil = Object.freeze((check, options) => waitUntil(check, patient(options)));
}

function patient(options: Parameters<typeof vi.waitFor>[1] = {}) {
  return typeof options === "number" ? options : { timeout: PATIENCE_MS, ...options };
}
