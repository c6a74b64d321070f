import { now } from "../../platform/clock";
import { create } from "../../platform/store";
import {
  ensureAccountScope,
  getAccountItem,
  getActiveAccount,
  removeAccountItem,
  setAccountItem,
} from "../../session/account/accountScope";
import { startCallWork } from "./callWork";
import {
  CALL_HISTORY_MAX,
  type CallEntries,
  type FinalCallStatus,
  findEntry,
  parseEntries,
  type RingingCall,
  rangRecently,
  repairDangling,
  withAnswered,
  withFinal,
  withRinging,
  withRingingAgain,
  withTalkEnded,
} from "./historyEntries";
import { dismissMissedCallNotifications } from "./missedCallNotifications";

/** The device's own record of calls between two. The server keeps none. */
interface CallHistoryState {
  entries: CallEntries;
  /** When the user last looked at the history; 0 means never. */
  seenAt: number;

  upsertRinging(call: RingingCall): void;
  markAnswered(callId: string, at?: number): void;
  markFinal(callId: string, status: FinalCallStatus, at?: number): void;
  finalizeAnswered(callId: string, at?: number): void;
  markSeen(): void;
  /** Never rejects. */
  hydrate(): Promise<void>;
  /** Hands over the ids of the incoming calls that became missed since it was last asked. */
  takeBecameMissed(): string[];
  /** Hands over the ids of the calls that this device was in, or had placed, when its last run ended. */
  takeCutOff(): string[];
  /** The load takes a call that was left ringing for missed. This puts it back, for one that still rings. */
  restoreRinging(callId: string): void;
  /** The call is known to be over, so nothing can put it back any more. */
  confirmEnded(callId: string): void;
  clear(options?: { keepDisk?: boolean }): Promise<void>;
}

type Change = (entries: CallEntries) => CallEntries;

/** What the store knows beside its entries. `clear` replaces it, which is how a late read finds itself stale. */
interface Ledger {
  firstRead?: Promise<void>;
  /** The account whose list was read, or null if nobody was signed in. */
  owner?: string | null;
  /** The changes made before the stored list was read. Undefined once it has been. */
  early?: { callId: string; change: Change }[];
  becameMissed: string[];
  presumedMissed: Set<string>;
  cutOff: string[];
}

const newLedger = (): Ledger => ({ early: [], becameMissed: [], presumedMissed: new Set(), cutOff: [] });

export const useCallHistoryStore = create<CallHistoryState>()((set, get) => {
  let ledger = newLedger();

  function reset(): void {
    ledger = newLedger();
    set({ entries: [], seenAt: 0 });
  }

  /** A call that closes during a sign-out loads the history again, and the next sign-in must not inherit that load. */
  function followAccount(): void {
    if (ledger.owner !== undefined && ledger.owner !== getActiveAccount()) reset();
  }

  function write(): void {
    const text = JSON.stringify(get().entries);
    startCallWork(setAccountItem("callHistory", text), "[call] история не записалась:");
  }

  /** An early change shows at once, but is written only on top of the stored list, which it would else replace. */
  function apply(callId: string, change: Change): boolean {
    followAccount();
    const entries = change(get().entries);
    const hasChanged = entries !== get().entries;
    if (hasChanged) set({ entries });
    if (ledger.early) {
      ledger.early.push({ callId, change });
      startCallWork(get().hydrate());
    } else if (hasChanged) write();
    return hasChanged;
  }

  function adopt(stored: CallEntries): void {
    const { early = [], becameMissed, presumedMissed, cutOff } = ledger;
    const loadedAt = now();
    // A call that this run has heard of already was not left behind by the last one.
    const alive = new Set(early.map(({ callId }) => callId));
    const repaired = stored.map((entry) => {
      if (alive.has(entry.callId)) return entry;
      const closed = repairDangling(entry, loadedAt);
      if (closed.status === "missed" && closed !== entry) {
        presumedMissed.add(entry.callId);
        if (rangRecently(entry, loadedAt)) becameMissed.push(entry.callId);
      } else if (closed !== entry) cutOff.push(entry.callId);
      return closed;
    });
    const entries = early
      .reduce<CallEntries>((list, { change }) => change(list), repaired)
      .slice(0, CALL_HISTORY_MAX);
    ledger.early = undefined;
    set({ entries });
    if (entries.length !== stored.length || entries.some((entry, index) => entry !== stored[index])) write();
  }

  async function read(): Promise<void> {
    const own = ledger;
    own.owner = await ensureAccountScope();
    const [entries, seenAt] = await Promise.all([readItem("callHistory"), readItem("callHistorySeenAt")]);
    if (own !== ledger) return;
    if (Number.isFinite(Number(seenAt))) set({ seenAt: Math.max(get().seenAt, Number(seenAt)) });
    adopt(parseEntries(entries));
  }

  return {
    entries: [],
    seenAt: 0,

    upsertRinging(call) {
      const at = now();
      apply(call.callId, (entries) => withRinging(entries, call, at));
    },
    markAnswered(callId, at = now()) {
      apply(callId, (entries) => withAnswered(entries, callId, at));
    },
    markFinal(callId, status, at = now()) {
      const hasChanged = apply(callId, (entries) => withFinal(entries, callId, status, at));
      const isIncoming = findEntry(get().entries, callId)?.direction === "incoming";
      ledger.presumedMissed.delete(callId);
      if (hasChanged && isIncoming && status === "missed") ledger.becameMissed.push(callId);
    },
    finalizeAnswered(callId, at = now()) {
      apply(callId, (entries) => withTalkEnded(entries, callId, at));
    },

    markSeen() {
      const seenAt = now();
      set({ seenAt });
      startCallWork(setAccountItem("callHistorySeenAt", String(seenAt)), "[call] история не записалась:");
      dismissMissedCallNotifications();
    },

    hydrate() {
      followAccount();
      ledger.firstRead ??= read();
      return ledger.firstRead;
    },

    takeBecameMissed: () => ledger.becameMissed.splice(0),
    takeCutOff: () => ledger.cutOff.splice(0),

    restoreRinging(callId) {
      if (!ledger.presumedMissed.delete(callId)) return;
      ledger.becameMissed = ledger.becameMissed.filter((id) => id !== callId);
      apply(callId, (entries) => withRingingAgain(entries, callId));
    },
    confirmEnded: (callId) => void ledger.presumedMissed.delete(callId),

    async clear({ keepDisk = false } = {}) {
      reset();
      if (keepDisk) return;
      await removeAccountItem("callHistory");
      await removeAccountItem("callHistorySeenAt");
    },
  };
});

function readItem(key: "callHistory" | "callHistorySeenAt"): Promise<string | null> {
  return getAccountItem(key).catch((error) => {
    console.warn("[call] история не прочиталась:", error);
    return null;
  });
}

export const historyEntryOf = (callId: string) => findEntry(useCallHistoryStore.getState().entries, callId);

/** A settled call never rings and never opens its screen again. */
export function isCallSettled(callId: string): boolean {
  const entry = historyEntryOf(callId);
  return entry !== undefined && entry.status !== "ringing";
}

/** For whoever learns from outside that a call is still alive: loads the history, and takes back its guess. */
export async function reviveRingingCall(callId: string): Promise<void> {
  await useCallHistoryStore.getState().hydrate();
  useCallHistoryStore.getState().restoreRinging(callId);
}
