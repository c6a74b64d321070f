import { draftPeerOf } from "../../chatdata/conversations/draftConversation";
import { databaseItem } from "../../chatdata/db/databaseItem";
import type { RealtimeEventOf } from "../../engine/realtime/eventBus";
import { Lifetime } from "../../foundation/async/lifetime";
import { quietly } from "../../foundation/async/quietly";
import { createRetries } from "../../foundation/async/retries";
import { isRefusal } from "../../foundation/errors/errorBody";
import { create } from "../../platform/store";
import { keepForAccount } from "../../session/account/keepForAccount";
import { isSigningOut } from "../../session/account/signOut";
import { serverClock } from "../../session/serverClock";
import type { LiveStateShare, LiveStates } from "../../wire/location";
import { liveKeyFor } from "./liveKeys";
import { liveLocationApi } from "./liveLocationApi";
import type { LiveSession, LiveSessionShare, Viewer } from "./liveSession";
import { applyPointDecision, isMineHere } from "./rules";
import { openSnapshot } from "./snapshots";
import { type LiveSessions, worthKeeping } from "./storedSessions";

interface LiveLocationState {
  /** Nothing is known yet of a conversation that has no member here. */
  sessions: LiveSessions;
  hydrate(): Promise<unknown>;
  /** Never fails: without an answer it gives what the store holds, and the server is asked again later. */
  refresh(conversationId: string): Promise<LiveSession | null>;
  /** Asks the server about a conversation of which nothing is known. */
  learn(conversationId: string): void;
  applyPoint(point: RealtimeEventOf<"liveLocationPoint">, myDeviceId: string | null): Promise<void>;
  /** Takes this device's share away at once, whatever the server has heard. */
  dropShare(conversationId: string, me: Viewer): void;
  /** After a gap in the updates all that was known may be old. */
  forget(): void;
  /** For the end of a session. */
  clear(): void;
}

async function openShare(share: LiveStateShare, key: string | null): Promise<LiveSessionShare> {
  const { userId, deviceId, until, updatedAt, ciphertext } = share;
  return {
    userId,
    deviceId,
    until: serverClock.toPhoneTime(until),
    updatedAt: updatedAt ? serverClock.toPhoneTime(updatedAt) : null,
    snapshot: key && ciphertext ? await openSnapshot(key, ciphertext) : null,
  };
}

async function openSession(
  conversationId: string,
  { session }: LiveStates,
): Promise<LiveSession | undefined> {
  if (!session) return undefined;
  const key = await liveKeyFor(conversationId, session.sessionId);
  const shares = await Promise.all(session.shares.map((share) => openShare(share, key)));
  return { sessionId: session.sessionId, shares, keyMissing: !key };
}

/** Knows who shares in each conversation, and where they were last. */
export const useLiveLocationStore = create<LiveLocationState>()((set, get) => {
  const stored = keepForAccount(databaseItem("liveSessions"), worthKeeping, (sessions) =>
    set({ sessions: { ...sessions, ...get().sessions } }),
  );
  /** From one `clear` to the next. What was asked for the account before does not come back. */
  let lifetime = new Lifetime();
  const retries = createRetries();
  /** These conversations have been asked about, and have not been answered. */
  const asked = new Set<string>();

  function put(conversationId: string, session: LiveSession | undefined): void {
    set({ sessions: { ...get().sessions, [conversationId]: session } });
    void stored().change((sessions) => worthKeeping({ ...sessions, [conversationId]: session }));
  }

  return {
    sessions: {},
    hydrate: () => quietly(stored().read()),

    async refresh(conversationId) {
      const own = lifetime;
      try {
        const session = await own.within(async () =>
          openSession(conversationId, await liveLocationApi.getStates(conversationId)),
        );
        retries.forget(conversationId);
        asked.delete(conversationId);
        put(conversationId, session);
      } catch (error) {
        console.warn("[live] getStates не удался:", error);
        if (own.isOver) return null;
        if (!isRefusal(error)) retries.later(conversationId, () => void get().refresh(conversationId));
      }
      return get().sessions[conversationId] ?? null;
    },

    learn(conversationId) {
      if (conversationId in get().sessions || asked.has(conversationId) || isSigningOut()) return;
      // The server does not know of a chat that waits for its first message, and nobody shares there.
      if (draftPeerOf(conversationId)) return;
      asked.add(conversationId);
      void get().refresh(conversationId);
    },

    async applyPoint(event, myDeviceId) {
      const { conversationId, sessionId, ciphertext } = event;
      const point = { ...event, updatedAt: serverClock.toPhoneTime(event.updatedAt) };
      const before = get().sessions[conversationId];
      if (applyPointDecision(before, point, myDeviceId).kind === "drop") return;
      const key = before?.keyMissing ? null : await liveKeyFor(conversationId, sessionId);
      const opened = key ? await openSnapshot(key, ciphertext) : null;

      // A refresh may have reordered the shares meanwhile, or brought a later position.
      const session = get().sessions[conversationId];
      const decision = applyPointDecision(session, point, myDeviceId);
      if (!session || decision.kind === "drop") return;
      const shares = session.shares.map((share, index) =>
        index === decision.shareIndex
          ? { ...share, updatedAt: point.updatedAt, snapshot: opened ?? share.snapshot }
          : share,
      );
      put(conversationId, { ...session, shares });
    },

    dropShare(conversationId, me) {
      const session = get().sessions[conversationId];
      const shares = session?.shares.filter((share) => !isMineHere(share, me)) ?? [];
      if (session) put(conversationId, shares.length > 0 ? { ...session, shares } : undefined);
    },

    forget() {
      set({ sessions: {} });
      void stored().change(() => ({}));
    },

    clear() {
      lifetime.end();
      lifetime = new Lifetime();
      retries.forgetAll();
      asked.clear();
      get().forget();
    },
  };
});
