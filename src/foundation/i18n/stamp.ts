import type { Bundle } from "./languages";

const FNV_OFFSET_BASIS = 0x811c9dc5;
const FNV_PRIME = 16777619;

/** 32-bit FNV-1a over whole UTF-16 units, not bytes, written in base 36. */
export function stampOf(bundles: ReadonlyMap<string, Bundle>): string {
  let hash = FNV_OFFSET_BASIS;
  for (const [language, bundle] of [...bundles].sort(byKey)) {
    for (const [key, text] of Object.entries(bundle).sort(byKey)) {
      const entry = `${language}\0${key}\0${text}\0`;
      for (let index = 0; index < entry.length; index++) {
        hash = Math.imul(hash ^ entry.charCodeAt(index), FNV_PRIME);
      }
    }
  }
  return (hash >>> 0).toString(36);
}

/** Keys are sorted by code unit, because sorting by locale would give each device a different stamp. */
function byKey([a]: [string, unknown], [b]: [string, unknown]): number {
  return a < b ? -1 : 1;
}
