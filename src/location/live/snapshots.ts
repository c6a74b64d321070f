/*
 * Turns a live position into a sealed string and back again. Sealing rounds the fix, writes it as
 * JSON and hands its UTF-8 bytes, in base64, to the crypto; opening takes the same steps backwards
 * and ends with a check of the fields. The crypto is a parameter, and the last line binds both
 * functions to the native one.
 */
import { nativeSmallCrypto, type SmallCrypto } from "../../engine/e2ee/crypto/nativeCrypto";
import { isRecord, parseJson } from "../../foundation/json";
import { fromBase64, toBase64 } from "../../platform/base64";
import { isValidPoint } from "../geoPoint";
import type { LiveSnapshot } from "./liveSession";

type Fix = Omit<LiveSnapshot, "heading"> & { heading?: number | null };

/** A millionth of a degree is about a tenth of a metre. */
const roundDegrees = (degrees: number) => Math.round(degrees * 1e6) / 1e6;

export function encodeSnapshotPlain({ lat, lon, accuracy, heading, ts }: Fix): string {
  // JSON leaves out a field that is undefined, so a null heading and a missing one are sealed
  // alike.
  return JSON.stringify({
    lat: roundDegrees(lat),
    lon: roundDegrees(lon),
    accuracy: Math.round(accuracy),
    heading: typeof heading === "number" ? Math.round(heading) : undefined,
    ts,
  });
}

export function decodeSnapshotPlain(text: string): LiveSnapshot | null {
  const plain = parseJson(text);
  if (!isRecord(plain)) return null;
  const { accuracy, heading, ts } = plain;
  if (!isValidPoint(plain) || typeof accuracy !== "number" || typeof ts !== "number") return null;
  // Only these five fields pass, whatever else the JSON held. Spreading false adds nothing, so a
  // heading that is no number is simply absent.
  return { lat: plain.lat, lon: plain.lon, accuracy, ...(typeof heading === "number" && { heading }), ts };
}

export function createSnapshotSeal(crypto: Pick<SmallCrypto, "sealSmall" | "openSmall">) {
  return {
    sealSnapshot: (key: string, fix: Fix): Promise<string> =>
      crypto.sealSmall(key, toBase64(new TextEncoder().encode(encodeSnapshotPlain(fix)))),

    /** Answers null for whatever does not open, or is no place. */
    async openSnapshot(key: string, ciphertext: string): Promise<LiveSnapshot | null> {
      // The await stands inside the try, so a rejection of openSmall also ends as null.
      try {
        return decodeSnapshotPlain(
          new TextDecoder().decode(fromBase64(await crypto.openSmall(key, ciphertext))),
        );
      } catch {
        return null;
      }
    },
  };
}

export const { sealSnapshot, openSnapshot } = createSnapshotSeal(nativeSmallCrypto);
