import type { KeyBundle } from "../../../wire/e2ee";
import { E2eeError } from "../errors";
import { checkKeys, checkPreKeyMessage } from "./foreignInput";
import { type Session, withSession } from "./heldSessions";
import { withNew, withUnpickled } from "./objects";
import { getOlm } from "./olmBuild";

const PRE_KEY_MESSAGE = 0;

interface OlmMessage {
  type: number;
  body: string;
}

export interface Encrypted extends OlmMessage {
  sessionPickle: string;
}

export interface Decrypted {
  plaintext: string;
  /** Differs from the given one only when a new session has used up a one-time key. */
  accountPickle: string;
  sessionPickle: string;
  /** This is the one of the given pickles that `sessionPickle` continues; it is absent for a new session. */
  continues?: string;
}

/** Fails unless the prekey is signed by the bundle's signing key. The one-time key bears no signature. */
export function createOutboundAndEncrypt(
  pickleKey: string,
  accountPickle: string,
  bundle: KeyBundle,
  plaintext: string,
): Encrypted {
  const olm = getOlm();
  const { identityKey, signingKey, signedPrekey, signedPrekeySignature } = bundle;
  const prekey = bundle.oneTimeKey?.key ?? signedPrekey;
  checkKeys(identityKey, signingKey, signedPrekey, signedPrekeySignature, prekey);
  withNew(olm.Utility, (utility) => utility.ed25519_verify(signingKey, signedPrekey, signedPrekeySignature));

  return withUnpickled(olm.Account, pickleKey, accountPickle, (account) =>
    withNew(olm.Session, (session) => {
      session.create_outbound(account, identityKey, prekey);
      return encrypt(pickleKey, session, plaintext);
    }),
  );
}

export function encryptWithSession(pickleKey: string, sessionPickle: string, plaintext: string): Encrypted {
  return withSession(pickleKey, sessionPickle, (session) => encrypt(pickleKey, session, plaintext));
}

/** `sessionPickles` are the sessions with the sender, the likeliest first. */
export function decryptIncoming(
  pickleKey: string,
  accountPickle: string,
  sessionPickles: readonly string[],
  senderKey: string,
  message: OlmMessage,
): Decrypted {
  if (message.type !== PRE_KEY_MESSAGE) {
    return { accountPickle, ...decryptWithAny(pickleKey, sessionPickles, message) };
  }

  checkKeys(senderKey);
  checkPreKeyMessage(message.body);
  for (const pickle of sessionPickles) {
    // A failure in the matching session is final: a second session for it would let a replay through.
    const opened = withSession(pickleKey, pickle, (session) =>
      session.matches_inbound_from(senderKey, message.body) ? decrypt(pickleKey, session, message) : null,
    );
    if (opened) return { accountPickle, ...opened, continues: pickle };
  }
  return createInboundAndDecrypt(pickleKey, accountPickle, senderKey, message);
}

/** A normal message does not name its session. When none fits, the likeliest one's failure is the reason. */
function decryptWithAny(pickleKey: string, sessionPickles: readonly string[], message: OlmMessage) {
  const failures: unknown[] = [];
  for (const pickle of sessionPickles) {
    try {
      const opened = withSession(pickleKey, pickle, (session) => decrypt(pickleKey, session, message));
      return { ...opened, continues: pickle };
    } catch (error) {
      failures.push(error);
    }
  }
  throw failures[0] ?? new E2eeError("NO_OLM_SESSION", "olm: обычное сообщение без установленной сессии");
}

function createInboundAndDecrypt(
  pickleKey: string,
  accountPickle: string,
  senderKey: string,
  message: OlmMessage,
): Decrypted {
  const olm = getOlm();
  return withUnpickled(olm.Account, pickleKey, accountPickle, (account) =>
    withNew(olm.Session, (session) => {
      session.create_inbound_from(account, senderKey, message.body);
      account.remove_one_time_keys(session);
      return { ...decrypt(pickleKey, session, message), accountPickle: account.pickle(pickleKey) };
    }),
  );
}

function encrypt(pickleKey: string, session: Session, plaintext: string): Encrypted {
  const { type, body } = session.encrypt(plaintext);
  return { type, body, sessionPickle: session.pickle(pickleKey) };
}

function decrypt(pickleKey: string, session: Session, { type, body }: OlmMessage) {
  const plaintext = session.decrypt(type, body);
  return { plaintext, sessionPickle: session.pickle(pickleKey) };
}
