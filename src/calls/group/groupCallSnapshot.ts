import { Lifetime } from "../../foundation/async/lifetime";
import { unknownVariant } from "../../foundation/errors/unknownVariant";
import { isRecord, parseJson } from "../../foundation/json";
import { createSerialQueue } from "../../platform/serialQueue";
import type { RealtimeEvent } from "../../wire/hub";
import type { GroupCallState } from "../../wire/phone";

export interface GroupCallLive {
  callId: string;
  participants: readonly string[];
}

export type GroupCallSummary =
  | { kind: "active"; participants: readonly string[] }
  | { kind: "ended"; durationSec: number; participantsCount: number };

interface KnownCalls {
  /** By conversation. A removed entry stays as `undefined`, so that it wins over the stored copy. */
  live: Record<string, GroupCallLive | undefined>;
  /** By call. */
  summaries: Record<string, GroupCallSummary>;
}

export interface GroupCallSnapshotState extends KnownCalls {
  hydrated: boolean;
}

type ParticipantsEvent = Omit<Extract<RealtimeEvent, { type: "groupCallParticipants" }>, "type">;

/** None of these ever fails. */
export interface GroupCallSnapshot {
  hydrate(): Promise<void>;
  /** Asks the server for the call that runs in the conversation. */
  refresh(conversationId: string): Promise<void>;
  /** Asks the server about a call, unless it is known to have ended or not to exist. */
  ensureSummary(callId: string, conversationId?: string): Promise<void>;
  applyState(state: GroupCallState): void;
  applyParticipants(event: ParticipantsEvent): void;
  clear(keepEnded?: boolean): void;
}

export interface GroupCallSnapshotDeps {
  state: { get(): GroupCallSnapshotState; set(change: Partial<GroupCallSnapshotState>): void };
  kv():
    | {
        get(key: string): Promise<string | null | undefined>;
        set(key: string, text: string): Promise<unknown>;
      }
    | undefined;
  api: {
    getByConversation(conversationId: string): Promise<GroupCallState>;
    getById(callId: string): Promise<GroupCallState>;
  };
  isNotFound(error: unknown): boolean;
  warn(message: string, error: unknown): void;
}

const KV_KEY = "groupCalls";

function overlaid(below: Partial<KnownCalls>, above: KnownCalls): KnownCalls {
  return { live: { ...below.live, ...above.live }, summaries: { ...below.summaries, ...above.summaries } };
}

function running(conversationId: string, callId: string, people: readonly { userId: string }[]): KnownCalls {
  const participants = people.map(({ userId }) => userId);
  return {
    live: { [conversationId]: { callId, participants } },
    summaries: { [callId]: { kind: "active", participants } },
  };
}

/** `liveId` is the call that the conversation has been known to run. */
function newsOf(call: GroupCallState, liveId: string | undefined): KnownCalls | undefined {
  const removed = { [call.conversationId]: undefined };
  switch (call.type) {
    case "groupCall":
      return running(call.conversationId, call.id, call.participants);
    case "groupCallDiscarded": {
      const { id, duration: durationSec, participantsCount } = call;
      const summaries = { [id]: { kind: "ended" as const, durationSec, participantsCount } };
      return { live: liveId === id ? removed : {}, summaries };
    }
    case "groupCallNone":
      return { live: removed, summaries: {} };
    default:
      return unknownVariant(call, "groupCall.state", undefined);
  }
}

/** What is being asked of the server, from one `clear` to the next. Later answers fail. */
const newQuestions = () => ({
  lifetime: new Lifetime(),
  refreshes: new Map<string, Promise<void>>(),
  fetches: new Set<string>(),
});

/** The device's picture of group calls. It only reads: nothing here starts, joins or leaves a call. */
export function createGroupCallSnapshot({
  state,
  kv,
  api,
  isNotFound,
  warn,
}: GroupCallSnapshotDeps): GroupCallSnapshot {
  const writeChain = createSerialQueue();
  const notFound = new Set<string>();
  let questions = newQuestions();

  const liveIdIn = (conversationId: string) => state.get().live[conversationId]?.callId;

  /** It fails with the storage. Until it has succeeded, nothing is written over what is stored. */
  async function load(): Promise<void> {
    if (state.get().hydrated) return;
    const stored = parseJson(await kv()?.get(KV_KEY));
    const known = overlaid(isRecord(stored) ? stored : {}, state.get());
    // A `clear` during the read has made the stored copy void.
    if (!state.get().hydrated) state.set({ ...known, hydrated: true });
  }

  function persist(): void {
    writeChain(async () => {
      await load();
      const { live, summaries } = state.get();
      await kv()?.set(KV_KEY, JSON.stringify({ live, summaries }));
    }).catch((error) => warn("[groupCall] снимок не записался:", error));
  }

  function learn(news: KnownCalls): void {
    state.set(overlaid(state.get(), news));
    persist();
  }

  function applyState(call: GroupCallState): void {
    const previousId = liveIdIn(call.conversationId);
    const news = newsOf(call, previousId);
    if (!news) return;
    learn(news);
    const hasReplaced = call.type === "groupCall" && previousId && previousId !== call.id;
    if (hasReplaced) void ensureSummary(previousId, call.conversationId);
  }

  async function ensureSummary(callId: string, conversationId?: string): Promise<void> {
    const { lifetime, fetches } = questions;
    if (state.get().summaries[callId]?.kind === "ended" || fetches.has(callId) || notFound.has(callId))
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

    hydrate: () => load().catch((error) => warn("[groupCall] снимок не прочитался:", error)),

    applyParticipants({ conversationId, callId, participants, ended }) {
      if (ended) void ensureSummary(callId, conversationId);
      else if (liveIdIn(conversationId) !== callId) void refresh(conversationId);
      else learn(running(conversationId, callId, participants));
    },

    clear(keepEnded = false) {
      questions.lifetime.end();
      questions = newQuestions();
      if (!keepEnded) notFound.clear();
      const kept = Object.entries(state.get().summaries).filter(
        ([, { kind }]) => keepEnded && kind === "ended",
      );
      state.set({ live: {}, summaries: Object.fromEntries(kept), hydrated: true });
      persist();
    },
  };
}
