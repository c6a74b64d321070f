import { getOlm, type OlmBuild } from "./olmBuild";

export type Session = InstanceType<OlmBuild["Session"]>;

/** A few chats are written in at a time, and to unpickle their sessions takes longer than to encrypt with them. */
const MAX_HELD = 16;

/**
 * By their latest pickles, the last used last. Whoever could not store a pickle goes on from the one before, and so never
 * meets the session that has moved on.
 */
const held = new Map<string, Session>();

/** The session is held for its next step under the pickle that this one gives, if it gives one. */
export function withSession<Result extends { sessionPickle: string } | null>(
  pickleKey: string,
  pickle: string,
  step: (session: Session) => Result,
): Result {
  const session = held.get(pickle) ?? new (getOlm().Session)();
  try {
    if (!held.delete(pickle)) session.unpickle(pickleKey, pickle);
    const result = step(session);
    hold(result?.sessionPickle ?? pickle, session);
    return result;
  } catch (error) {
    session.free();
    throw error;
  }
}

function hold(pickle: string, session: Session): void {
  held.get(pickle)?.free();
  held.set(pickle, session);
  const [oldest] = held;
  if (!oldest || held.size <= MAX_HELD) return;
  oldest[1].free();
  held.delete(oldest[0]);
}

/** libolm's memory is visited by no garbage collector, and keeps what lies in it readable until it is freed. */
export function freeHeldSessions(): void {
  for (const session of held.values()) session.free();
  held.clear();
}
