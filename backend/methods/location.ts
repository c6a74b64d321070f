/*
 * Shares live positions within a conversation and issues tokens for map resources. A device begins
 * a share, posts sealed points to the session and stops, while members read the current shares.
 * Points are handled as ciphertext, and only their size is checked here.
 */
import type { LiveLocationMethods, LiveStateShare } from "../../src/wire/location";
import { membershipOf } from "../chats/conversations";
import { id, integer, longText, object, oneOf, where } from "../core/checks";
import { iso } from "../core/time";
import { settleLiveSession } from "../location/sessions";
import { beginShare, postPoint, stopShare } from "../location/sharing";
import { issueResourceToken } from "../maps/resourceTokens";
import type { LiveShare } from "../state/liveSession";
import { withPts } from "../updates/log";
import type { Service } from "./method";

const MAX_CIPHERTEXT_BYTES = 1024;

/**
 * Counts bytes, not characters: 600 Cyrillic letters have a length of 600 but take 1200 bytes in
 * UTF-8, and are refused.
 */
const sealedPoint = where(
  longText,
  (value) => value !== "" && Buffer.byteLength(value) <= MAX_CIPHERTEXT_BYTES,
);

function describeShare({ userId, deviceId, until, point }: LiveShare): LiveStateShare {
  // Before the first point this is undefined, and spreading undefined adds nothing, so the share
  // goes out without updatedAt and ciphertext.
  const last = point && { updatedAt: iso(point.updatedAt), ciphertext: point.ciphertext };
  return { userId, deviceId, until: iso(until), ...last };
}

export const locationMethods: Service<keyof LiveLocationMethods | "account.getResourceToken"> = {
  "liveLocation.share": {
    verb: "POST",
    input: object({ conversationId: id, periodMinutes: integer, newSessionId: id }),
    run(caller, input) {
      const { sessionId, until } = beginShare(caller, input);
      // The client proposes an id for a new session. Getting the same id back means it was used; a
      // different one belongs to a session that was joined.
      const type =
        sessionId === input.newSessionId ? "liveLocation.sessionStarted" : "liveLocation.sessionJoined";
      return { type, sessionId, until: iso(until), ...withPts(caller) };
    },
  },
  "liveLocation.update": {
    verb: "POST",
    input: object({ sessionId: id, ciphertext: sealedPoint }),
    run(caller, { sessionId, ciphertext }) {
      postPoint(caller, sessionId, ciphertext);
      return {};
    },
  },
  "liveLocation.stop": {
    verb: "POST",
    input: object({ sessionId: id }),
    run(caller, { sessionId }) {
      stopShare(caller, sessionId);
      return withPts(caller);
    },
  },
  "liveLocation.getStates": {
    verb: "GET",
    input: object({ conversationId: id }),
    run(caller, { conversationId }) {
      // Called only to turn away those who are not members; its result is not needed.
      membershipOf(caller, conversationId);
      // Settled on every read, and it can leave no session at all, which is answered with null.
      const session = settleLiveSession(caller.backend, conversationId);
      if (!session) return { session: null };
      return { session: { sessionId: session.id, shares: [...session.shares.values()].map(describeShare) } };
    },
  },
  "account.getResourceToken": {
    verb: "GET",
    input: object({ scope: oneOf("tiles") }),
    run: ({ backend }, { scope }) => issueResourceToken(backend, scope),
  },
};
