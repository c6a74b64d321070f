/**
 * Pure rules for choosing an API origin: which ones qualify, whether a stored one still counts,
 * who wins a race and when the next probe is due. `buildCandidates` puts the primary first, and
 * `resolveStored` and `pickWinner` rely on that order. Clock readings come in as arguments, so the
 * rules keep no state.
 */
export const PROBE_TIMEOUT_MS = 5000;
/** Bounds the probe traffic when many calls fail together or in a row. */
export const RACE_COOLDOWN_MS = 30_000;
export const PRIMARY_RECHECK_MS = 3_600_000;

const HTTPS_ORIGIN = /^https:\/\/[a-z0-9-]+(\.[a-z0-9-]+)+(:\d{1,5})?\/?$/i;
const IPV4_HOST = /^\d{1,3}(\.\d{1,3}){3}$/;

const withoutFinalSlash = (text: string) => text.replace(/\/$/, "");
const hostOf = (origin: string) => origin.slice("https://".length).replace(/:\d+$/, "");

/**
 * Evens out case, outer spaces and a final slash so that duplicates compare equal. A path, a host
 * without a dot or any scheme but https yields undefined.
 */
export function normalizeOrigin(text: string): string | undefined {
  const trimmed = text.trim();
  return HTTPS_ORIGIN.test(trimmed) ? withoutFinalSlash(trimmed).toLowerCase() : undefined;
}

export function apexOf(origin: string): string | undefined {
  const host = hostOf(origin);
  const labels = host.split(".");
  return labels.length >= 3 && !IPV4_HOST.test(host) ? labels.slice(1).join(".") : undefined;
}

/** Tokens go to whichever origin is in use, so only https hosts below the primary's own apex qualify. */
export function buildCandidates(
  primary: string,
  serverList: readonly string[],
  fallbacks: readonly string[],
): { candidates: [string, ...string[]]; rejected: string[] } {
  const first = normalizeOrigin(primary) ?? withoutFinalSlash(primary);
  const apex = apexOf(first);
  const candidates: [string, ...string[]] = [first];
  const rejected: string[] = [];
  for (const entry of [...serverList, ...fallbacks]) {
    const origin = normalizeOrigin(entry);
    if (origin && candidates.includes(origin)) continue;
    // The dot in front keeps out `evilzuna.test` and the bare `zuna.test`.
    if (origin && apex && hostOf(origin).endsWith(`.${apex}`)) candidates.push(origin);
    else rejected.push(entry);
  }
  return { candidates, rejected };
}

/**
 * A stored origin may have left the list since it was saved; the primary then takes over.
 */
export function resolveStored(stored: string | null, candidates: readonly [string, ...string[]]): string {
  return stored && candidates.includes(stored) ? stored : candidates[0];
}

export function canRace(lastRaceAt: number, now: number): boolean {
  return now - lastRaceAt >= RACE_COOLDOWN_MS;
}

export function shouldProbePrimary(current: string, primary: string, since: number, now: number): boolean {
  return current !== primary && now - since >= PRIMARY_RECHECK_MS;
}

/** The order of the list decides, not who answered first. */
export function pickWinner(candidates: readonly string[], answered: ReadonlySet<string>): string | undefined {
  return candidates.find((origin) => answered.has(origin));
}
