import { now } from "../../platform/clock";
import { create } from "../../platform/store";
import { setAccountItem } from "../../session/account/accountScope";
import { startCallWork } from "./callWork";
import { type CallEntries, findEntry } from "./historyEntries";
import { dismissMissedCallNotifications } from "./missedCallNotifications";

/** The device's own record of calls between two, written by `signalling/runner.ts`. The server keeps none. */
interface CallHistoryState {
  entries: CallEntries;
  /** When the user last looked at the history; 0 means never. */
  seenAt: number;
  markSeen(): void;
}

export const useCallHistoryStore = create<CallHistoryState>()((set) => ({
  entries: [],
  seenAt: 0,

  markSeen() {
    const seenAt = now();
    set({ seenAt });
    startCallWork(setAccountItem("callHistorySeenAt", String(seenAt)), "[call] история не записалась:");
    dismissMissedCallNotifications();
  },
}));

export const historyEntryOf = (callId: string) => findEntry(useCallHistoryStore.getState().entries, callId);
