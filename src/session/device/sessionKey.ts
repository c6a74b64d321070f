import { diagLog } from "../../foundation/diagnostics/diagLog";
import { getStatus } from "../../foundation/errors/apiError";
import { errorMessageOf } from "../../foundation/errors/errorMessage";
import { os } from "../../platform/device";
import { getItem, removeItem, setItem } from "../../platform/keyValueStore";
import { SessionKey } from "../../platform/sessionKey";
import type { ProofSigner } from "../transport/sessionProof";

/** This storage item holds the public key that the server is known to have for this session. */
const BOUND_KEY_MARKER = "sessionKey.bound";

const nativeKey = () => (os === "android" ? SessionKey.get() : null);

export const sessionKeySigner: ProofSigner = {
  sign: async (message) => (await nativeKey()?.sign(message)) ?? null,
};

/** For a new session, to which no key is bound yet. Never rejects. */
export async function renewSessionKey({ keepsOld }: { keepsOld: boolean }): Promise<boolean | null> {
  const key = nativeKey();
  if (!key) return null;
  try {
    await removeItem(BOUND_KEY_MARKER);
    return keepsOld || (await key.create());
  } catch (error) {
    diagLog("auth", `session key create failed: ${errorMessageOf(error)}`);
    return null;
  }
}

async function readUnboundKey(): Promise<string | undefined> {
  try {
    const publicKey = await nativeKey()?.publicKey();
    return publicKey && publicKey !== (await getItem(BOUND_KEY_MARKER)) ? publicKey : undefined;
  } catch (error) {
    diagLog("auth", `session key read failed: ${errorMessageOf(error)}`);
    return undefined;
  }
}

/** Never rejects: a key that stays unbound is offered again at the next refresh, start or sign-in. */
export async function ensureSessionKeyBound(bind: (publicKey: string) => Promise<unknown>): Promise<void> {
  const publicKey = await readUnboundKey();
  if (!publicKey) return;
  try {
    await bind(publicKey);
    diagLog("auth", "session key bound");
  } catch (error) {
    const status = getStatus(error);
    diagLog("auth", `session key bind failed status=${status ?? "network"}`);
    // 409: an earlier attempt got through, and only its answer was lost.
    if (status !== 409) return;
  }
  await setItem(BOUND_KEY_MARKER, publicKey).catch((error) =>
    diagLog("auth", `session key mark failed: ${errorMessageOf(error)}`),
  );
}

export async function removeSessionKey(): Promise<void> {
  await removeItem(BOUND_KEY_MARKER);
  try {
    await nativeKey()?.remove();
  } catch (error) {
    diagLog("auth", `session key remove failed: ${errorMessageOf(error)}`);
  }
}
