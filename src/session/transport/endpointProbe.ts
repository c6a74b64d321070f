import { getStatus } from "../../foundation/errors/apiError";
import { bareHttp } from "../../platform/http";
import { clientHeaders } from "./clientHeaders";
import { PROBE_TIMEOUT_MS, pickWinner } from "./endpointRules";

/** The probe is one cheap call, and carries no token because the origin is not trusted yet. */
export function probeEndpoint(origin: string, timeoutMs: number): Promise<boolean> {
  return bareHttp.get(`${origin}/api/help.getConfig`, { headers: clientHeaders(), timeout: timeoutMs }).then(
    () => true,
    (error) => getStatus(error) === 304,
  );
}

/** Probes all at once. An answer from the first candidate ends the race, since no other can beat it. */
export async function race(candidates: readonly string[]): Promise<string | undefined> {
  const answered = new Set<string>();
  const probes = candidates.map(async (origin) => {
    if (await probeEndpoint(origin, PROBE_TIMEOUT_MS)) answered.add(origin);
    return answered.has(origin);
  });
  const primaryAnswered = await probes[0];
  if (!primaryAnswered) await Promise.all(probes);
  return pickWinner(candidates, answered);
}
