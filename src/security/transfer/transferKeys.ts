import { malformedPayload } from "../../engine/e2ee/errors";
import { checkKeys } from "../../engine/e2ee/olm/foreignInput";
import { withNew } from "../../engine/e2ee/olm/objects";
import { getOlm, initOlm, type OlmBuild } from "../../engine/e2ee/olm/olmBuild";
import { isRecord } from "../../foundation/json";
import { fromBase64, toBase64 } from "../../platform/base64";
import type { HandedKeys } from "../backup/keys/handOver";

/** The receiving device makes it. The private key never leaves that device. */
export interface TransferKeyPair {
  publicKey: string;
  privateKey: string;
}

async function readyOlm(): Promise<OlmBuild> {
  await initOlm();
  return getOlm();
}

export async function createTransferKeyPair(): Promise<TransferKeyPair> {
  const { PkDecryption } = await readyOlm();
  return withNew(PkDecryption, (pair) => ({
    publicKey: pair.generate_key(),
    privateKey: toBase64(pair.get_private_key()),
  }));
}

export async function publicKeyOf(privateKey: string): Promise<string> {
  const { PkDecryption } = await readyOlm();
  return withNew(PkDecryption, (pair) => pair.init_with_private_key(fromBase64(privateKey)));
}

export async function sealForDevice(publicKey: string, text: string): Promise<string> {
  const { PkEncryption } = await readyOlm();
  checkKeys(publicKey);
  return withNew(PkEncryption, (encryption) => {
    encryption.set_recipient_key(publicKey);
    return JSON.stringify(encryption.encrypt(text));
  });
}

/** What a phone that takes over the backups has to know besides the chats. */
export interface Succession extends HandedKeys {
  /** Without one, the question what becomes of the saved backup passes to the new phone. */
  hasOwnHistory: boolean;
}

/**
 * With these keys the new phone goes on with the backup by itself. Anybody can seal to a public key, the server too: so the
 * receiver believes only what the server gives out anyway, as it does the PIN's secret, or cannot have made.
 */
export async function addSuccession(
  publicKey: string,
  sealedKey: string,
  { pinSecret, recoveryKey, isKeyNeverShown, hasOwnHistory }: Succession,
): Promise<string> {
  return JSON.stringify({
    ...JSON.parse(sealedKey),
    isBackupUnanswered: !hasOwnHistory,
    isKeyNeverShown,
    pinSecret: pinSecret && (await sealForDevice(publicKey, pinSecret)),
    recoveryKey: recoveryKey && (await sealForDevice(publicKey, recoveryKey)),
  });
}

/** A phone with an earlier build sends none of it. */
export async function openSuccession(privateKey: string, sealedKey: string): Promise<Succession> {
  const parsed: unknown = JSON.parse(sealedKey);
  if (!isRecord(parsed)) return { hasOwnHistory: true };
  const { pinSecret, recoveryKey, isKeyNeverShown, isBackupUnanswered } = parsed;
  const open = async (sealed: unknown) =>
    typeof sealed !== "string"
      ? undefined
      : openFromDevice(privateKey, sealed).catch((error) => {
          console.warn("[transfer] ключ копий не открылся:", error);
          return undefined;
        });
  return {
    pinSecret: await open(pinSecret),
    recoveryKey: await open(recoveryKey),
    isKeyNeverShown: isKeyNeverShown === true,
    hasOwnHistory: isBackupUnanswered !== true,
  };
}

/** libolm does not notice a changed `ciphertext`. The key that comes out then fails on the archive's tag. */
export async function openFromDevice(privateKey: string, sealed: string): Promise<string> {
  const { PkDecryption } = await readyOlm();
  const { ephemeral, mac, ciphertext } = readSealed(sealed);
  checkKeys(ephemeral, mac);
  return withNew(PkDecryption, (decryption) => {
    decryption.init_with_private_key(fromBase64(privateKey));
    return decryption.decrypt(ephemeral, mac, ciphertext);
  });
}

function readSealed(sealed: string) {
  const parsed: unknown = JSON.parse(sealed);
  const { ephemeral, mac, ciphertext } = isRecord(parsed) ? parsed : {};
  if (typeof ephemeral !== "string" || typeof mac !== "string" || typeof ciphertext !== "string")
    throw malformedPayload();
  return { ephemeral, mac, ciphertext };
}

/** Both phones show these six digits, so that the user can see that the server has passed on the right key. */
export async function safetyCode(publicKey: string): Promise<string> {
  const { Utility } = await readyOlm();
  checkKeys(publicKey);
  const digest = fromBase64(withNew(Utility, (utility) => utility.sha256(publicKey)));
  const digits = String(new DataView(digest.buffer).getUint32(0) % 1_000_000).padStart(6, "0");
  return `${digits.slice(0, 3)} ${digits.slice(3)}`;
}
