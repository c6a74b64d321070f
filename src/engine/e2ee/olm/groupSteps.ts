/*
 * Runs each step of a group session on a short-lived libolm object: the session is made or
 * unpickled, used once, and freed when the callback ends. State lives only in the pickles, so a
 * caller must keep the new pickle from each encryption and pass it to the next. Keys taken from
 * the outbound side, or exported from an inbound one, start inbound sessions elsewhere.
 */
import { E2eeError } from "../errors";
import type { RoomKey } from "../types";
import { checkKeys } from "./foreignInput";
import { withNew, withUnpickled } from "./objects";
import { getOlm } from "./olmBuild";

export function createOutboundGroupSession(pickleKey: string) {
  return withNew(getOlm().OutboundGroupSession, (session) => {
    session.create();
    return {
      sessionPickle: session.pickle(pickleKey),
      sessionId: session.session_id(),
      sessionKey: session.session_key(),
    };
  });
}

export function encryptWithGroupSession(pickleKey: string, outboundPickle: string, plaintext: string) {
  return withUnpickled(getOlm().OutboundGroupSession, pickleKey, outboundPickle, (session) => {
    // Read before `encrypt`, which moves the ratchet on: a fresh session's first message has index
    // 0, but reading afterwards would give 1.
    const messageIndex = session.message_index();
    const body = session.encrypt(plaintext);
    return { sessionPickle: session.pickle(pickleKey), body, messageIndex };
  });
}

/** The key opens the session's next message and all later ones. */
export function exportGroupSessionKey(pickleKey: string, outboundPickle: string): RoomKey {
  return withUnpickled(getOlm().OutboundGroupSession, pickleKey, outboundPickle, (session) => ({
    sessionId: session.session_id(),
    sessionKey: session.session_key(),
  }));
}

export function createInboundGroupSession(pickleKey: string, sessionKey: string, exported = false) {
  checkKeys(sessionKey);
  return withNew(getOlm().InboundGroupSession, (session) => {
    // The formats differ: `create` takes the signed key from `session_key`, `import_session` the
    // unsigned one from `export_session`.
    if (exported) session.import_session(sessionKey);
    else session.create(sessionKey);
    return {
      sessionPickle: session.pickle(pickleKey),
      sessionId: session.session_id(),
      firstKnownIndex: session.first_known_index(),
    };
  });
}

export function decryptWithInboundGroupSession(pickleKey: string, inboundPickle: string, body: string) {
  return withUnpickled(getOlm().InboundGroupSession, pickleKey, inboundPickle, (session) => {
    // libolm opens the same message again without complaint, so only the returned index lets a
    // caller notice a replay.
    const { plaintext, message_index: messageIndex } = session.decrypt(body);
    return { sessionPickle: session.pickle(pickleKey), plaintext, messageIndex };
  });
}

export function inboundFirstKnownIndex(pickleKey: string, inboundPickle: string): number {
  return withUnpickled(getOlm().InboundGroupSession, pickleKey, inboundPickle, (session) =>
    session.first_known_index(),
  );
}

export function exportInboundGroupSessionAt(
  pickleKey: string,
  inboundPickle: string,
  index: number,
): RoomKey {
  return withUnpickled(getOlm().InboundGroupSession, pickleKey, inboundPickle, (session) => {
    const first = session.first_known_index();
    // The ratchet cannot run backwards: with a first known index of 5, index 3 fails here and 5
    // passes.
    if (index < first) {
      throw new E2eeError("INDEX_TOO_EARLY", `olm: индекс ${index} раньше известного сессии (${first})`);
    }
    return { sessionId: session.session_id(), sessionKey: session.export_session(index) };
  });
}

/**
 * Exports from the earliest index held, so the receiver can read as much as this session can. The
 * session is unpickled twice.
 */
export function exportInboundGroupSessionKey(pickleKey: string, inboundPickle: string): RoomKey {
  return exportInboundGroupSessionAt(
    pickleKey,
    inboundPickle,
    inboundFirstKnownIndex(pickleKey, inboundPickle),
  );
}
