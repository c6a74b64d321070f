import { randomBytes } from "../random";
import { profile } from "./profile";
import { recordStore } from "./storage/recordStore";

// A page reaches the screen lock through WebAuthn: making a credential and using it both ask for the owner.

/** What a test has set holds over the browser's authenticator. */
export const scriptedLock: { answer?: boolean; asked: string[] } = { asked: [] };

const CREDENTIAL = "credential";
const CHALLENGE_BYTES = 32;
/** These are the COSE numbers of ES256 and RS256; every authenticator has one of the two. */
const ALGORITHMS = [-7, -257];

const credentials = recordStore<ArrayBuffer>("deviceLock");

const isIpAddress = (host: string) => /^[\d.]+$|^\[/.test(host);
const challenge = () => new Uint8Array(randomBytes(CHALLENGE_BYTES));

/** At an IP address the browser reports an authenticator, and then refuses every prompt. */
export async function canVerifyUser(): Promise<boolean> {
  if (isIpAddress(location.hostname) || !("PublicKeyCredential" in window)) return false;
  return PublicKeyCredential.isUserVerifyingPlatformAuthenticatorAvailable();
}

export async function verifyUser(): Promise<boolean> {
  const [known] = await credentials.get([CREDENTIAL]);
  try {
    return await (known ? assertCredential(known) : makeCredential());
  } catch (error) {
    if (!(error instanceof DOMException && error.name === "NotAllowedError")) throw error;
    // A refusal looks the same as a credential that the user has deleted, which would shut the lock for good.
    // Making a new one at the next try asks for the owner just the same.
    await credentials.remove([CREDENTIAL]);
    return false;
  }
}

async function assertCredential(id: ArrayBuffer): Promise<boolean> {
  const assertion = await navigator.credentials.get({
    publicKey: {
      challenge: challenge(),
      allowCredentials: [{ type: "public-key", id, transports: ["internal"] }],
      userVerification: "required",
    },
  });
  return assertion !== null;
}

async function makeCredential(): Promise<boolean> {
  const credential = await navigator.credentials.create({
    publicKey: {
      challenge: challenge(),
      rp: { name: "Zuna" },
      // The id is the same at each try, so that the authenticator replaces its credential instead of adding one.
      user: { id: new TextEncoder().encode(profile).slice(0, 64), name: profile, displayName: "Zuna" },
      pubKeyCredParams: ALGORITHMS.map((alg) => ({ type: "public-key", alg })),
      authenticatorSelection: { authenticatorAttachment: "platform", userVerification: "required" },
    },
  });
  if (!(credential instanceof PublicKeyCredential)) return false;
  await credentials.set([[CREDENTIAL, credential.rawId]]);
  return true;
}
