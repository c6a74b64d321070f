import { Lifetime } from "../../foundation/async/lifetime";
import { quietly } from "../../foundation/async/quietly";
import { unknownVariant } from "../../foundation/errors/unknownVariant";
import { isRecord } from "../../foundation/json";
import type { Kept } from "../../foundation/keepValue";
import type { RealtimeEvent } from "../../wire/hub";
import type { GroupCallState } from "../../wire/phone";

export interface GroupCallLive {
  callId: string;
  participants: readonly string[];
}

export type GroupCallSummary =
  | { kind: "active"; participants: readonly string[] }
  | { kind: "ended"; durationSec: number; participantsCount: number };

export interface KnownCalls {
  /** By conversation. */
  live: Record<string, GroupCallLive | undefined>;
  /** By call. */
  summaries: Record<string, GroupCallSummary>;
}

type ParticipantsEvent = Omit<Extract<RealtimeEvent, { type: "groupCallParticipants" }>, "type">;

/** None of these ever fails. */
export interface GroupCallSnapshot {
  hydrate(): Promise<unknown>;
  /** Asks the server for the call that runs in the conversation. */
  refresh(conversationId: string): Promise<void>;
  /** Asks the server about a call, unless it is known to have ended or not to exist. */
  ensureSummary(callId: string, conversationId?: string): Promise<void>;
  applyState(state: GroupCallState): void;
  applyParticipants(event: ParticipantsEvent): void;
  clear(keepEnded?: boolean): void;
}

export interface GroupCallSnapshotDeps {
  calls(): Kept<KnownCalls>;
  api: {
    getByConversation(conversationId: string): Promise<GroupCallState>;
    getById(callId: string): Promise<GroupCallState>;
  };
  isNotFound(error: unknown): boolean;
  warn(message: string, error: unknown): void;
}

export function parseKnownCalls(stored: unknown): KnownCalls {
  const { live, summaries }: Partial<KnownCalls> = isRecord(stored) ? stored : {};
  return { live: { ...live }, summaries: { ...summaries } };
}

function withRunning(
  { live, summaries }: KnownCalls,
  conversationId: string,
  callId: string,
  people: readonly { userId: string }[],
): KnownCalls {
  const participants = people.map(({ userId }) => userId);
  return {
    live: { ...live, [conversationId]: { callId, participants } },
    summaries: { ...summaries, [callId]: { kind: "active", participants } },
  };
}

function withCall(known: KnownCalls, call: GroupCallState): KnownCalls {
  const { live, summaries } = known;
  const withoutLive = { ...live, [call.conversationId]: undefined };
  switch (call.type) {
    case "groupCall":
      return withRunning(known, call.conversationId, call.id, call.participants);
    case "groupCallDiscarded": {
      const { id, duration: durationSec, participantsCount } = call;
      return {
        live: live[call.conversationId]?.callId === id ? withoutLive : live,
        summaries: { ...summaries, [id]: { kind: "ended", durationSec, participantsCount } },
      };
    }
    case "groupCallNone":
      return { live: withoutLive, summaries };
    default:
      return unknownVariant(call, "groupCall.state", known);
  }
}

function onlyEnded({ summaries }: KnownCalls): KnownCalls {
  const ended = Object.entries(summaries).filter(([, { kind }]) => kind === "ended");
  return { live: {}, summaries: Object.fromEntries(ended) };
}

/** What is being asked of the server, from one `clear` to the next. Later answers fail. */
const newQuestions = () => ({
  lifetime: new Lifetime(),
  refreshes: new Map<string, Promise<void>>(),
  fetches: new Set<string>(),
});

/** The device's picture of group calls. It only reads: nothing here starts, joins or leaves a call. */
export function createGroupCallSnapshot({
  calls,
  api,
  isNotFound,
  warn,
}: GroupCallSnapshotDeps): GroupCallSnapshot {
  const notFound = new Set<string>();
  let questions = newQuestions();

  const liveIdIn = (conversationId: string) => calls().known.live[conversationId]?.callId;

  function applyState(call: GroupCallState): void {
    const previousId = liveIdIn(call.conversationId);
    void calls().change((known) => withCall(known, call));
    const hasReplaced = call.type === "groupCall" && previousId && previousId !== call.id;
    if (hasReplaced) void ensureSummary(previousId, call.conversationId);
  }

  async function ensureSummary(callId: string, conversationId?: string): Promise<void> {
    const { lifetime, fetches } = questions;
    if (calls().known.summaries[callId]?.kind === "ended" || fetches.has(callId) || notFound.has(callId))
      return;
    fetches.add(callId);
    try {
      const call = await lifetime.within(api.getById(callId));
      // The id comes from a message, whose sender could name the call of another group.
      const belongs = conversationId === undefined || call.conversationId === conversationId;
      if (belongs) applyState(call);
    } catch (error) {
      if (isNotFound(error)) notFound.add(callId);
    } finally {
      fetches.delete(callId);
    }
  }

  async function fetchRunningCall(conversationId: string): Promise<void> {
    const previousId = liveIdIn(conversationId);
    const call = await questions.lifetime.within(api.getByConversation(conversationId));
    applyState(call);
    // The bubble of the call that has just ended wants to know how it ended.
    if (call.type === "groupCallNone" && previousId) await ensureSummary(previousId, conversationId);
  }

  function refresh(conversationId: string): Promise<void> {
    const { refreshes } = questions;
    const run =
      refreshes.get(conversationId) ??
      fetchRunningCall(conversationId)
        .catch((error) => warn("[groupCall] getGroupCall не удался:", error))
        .finally(() => refreshes.delete(conversationId));
    refreshes.set(conversationId, run);
    return run;
  }

  return {
    refresh,
    ensureSummary,
    applyState,

    hydrate: () => quietly(calls().read()),

    applyParticipants({ conversationId, callId, participants, ended }) {
      if (ended) void ensureSummary(callId, conversationId);
      else if (liveIdIn(conversationId) !== callId) void refresh(conversationId);
      else void calls().change((known) => withRunning(known, conversationId, callId, participants));
    },

    clear(keepEnded = false) {
      questions.lifetime.end();
      questions = newQuestions();
      if (!keepEnded) notFound.clear();
      void calls().change(keepEnded ? onlyEnded : () => parseKnownCalls(undefined));
    },
  };
}
