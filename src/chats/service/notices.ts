import { isRecord } from "../../foundation/json";
import type { ServiceNotice } from "../../wire/service";

const REQUIRED_TEXTS = ["id", "userId", "kind", "createdAt", "signature"];
const OPTIONAL_TEXTS = ["eventKey", "eventArgs", "body", "summary", "expiresAt"];

/** The signature does not vouch for types: the number 1 and the text "1" are signed alike. */
export function isNotice(value: unknown): value is ServiceNotice {
  return (
    isRecord(value) &&
    Number.isFinite(value.seq) &&
    REQUIRED_TEXTS.every((name) => typeof value[name] === "string") &&
    OPTIONAL_TEXTS.every((name) => typeof (value[name] ?? "") === "string")
  );
}

/** An end that cannot be read as a time never comes. */
function isExpired({ expiresAt }: ServiceNotice, now: number): boolean {
  return Date.parse(expiresAt ?? "") <= now;
}

/** Orders the notices by `seq` and drops the expired ones. When nothing changes, it gives `preferred` itself. */
export function mergeById(
  base: readonly ServiceNotice[],
  preferred: readonly ServiceNotice[],
  now: number,
): readonly ServiceNotice[] {
  const byId = new Map([...base, ...preferred].map((notice) => [notice.id, notice]));
  const merged = [...byId.values()].filter((notice) => !isExpired(notice, now)).sort((a, b) => a.seq - b.seq);
  const isUnchanged =
    merged.length === preferred.length && merged.every((notice, index) => notice === preferred[index]);
  return isUnchanged ? preferred : merged;
}
