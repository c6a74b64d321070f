import { createRetries } from "../../foundation/async/retries";
import { now } from "../../platform/clock";
import { getAccountItem, removeAccountItem, setAccountItem } from "../../session/account/accountScope";
import { currentStay, type Stay } from "../../session/account/stay";
import type { ClearOptions } from "../../session/ports";
import { useCallHistoryStore } from "../state/callHistoryStore";
import { useCallStore } from "../state/callStore";
import { startCallWork } from "../state/callWork";
import { parseEntries } from "../state/historyEntries";
import { carryOut } from "./effects";
import type { CallEvent, DirectCalls } from "./machine";
import { step } from "./step";

/** The calls of one stay. What an earlier stay has set off can no longer reach them. */
interface Line {
  stay: Stay;
  /** Until the first attempt to read the history is over, events wait for it. */
  waiting?: CallEvent[];
  firstRead?: Promise<void>;
  /**
   * What the storage holds, or is just being given; null when that is not known. While the history could not be read,
   * the calls of this run must not take its place.
   */
  stored?: string | null;
}

const retries = createRetries();
let line: Line = { stay: currentStay(), waiting: [] };

/** Everything that happens to a call between two is reported here. */
export function reportCall(event: CallEvent): void {
  report(currentLine(), event);
}

/** Resolves once the history is in its store. Never rejects. */
export function readCallHistory(): Promise<void> {
  return readFor(currentLine());
}

function currentLine(): Line {
  if (line.stay !== currentStay()) hangUpLine();
  return line;
}

function hangUpLine(): void {
  retries.forgetAll();
  line = { stay: currentStay(), waiting: [] };
  useCallHistoryStore.setState({ entries: [], seenAt: 0 });
  useCallStore.setState({ incomingCall: null, activeCall: null, dialling: null, joining: null });
}

function report(own: Line, event: CallEvent): void {
  if (own !== line || own.stay.isOver) return;
  if (own.waiting) {
    own.waiting.push(event);
    startCallWork(readFor(own));
  } else {
    apply(own, event);
  }
}

function apply(own: Line, event: CallEvent): void {
  console.info(`[call] ${describe(event)}`);
  const { entries } = useCallHistoryStore.getState();
  const { incomingCall, activeCall, dialling } = useCallStore.getState();
  const { calls, effects } = step({ incomingCall, activeCall, dialling, entries }, event, now());
  write(own, calls);
  for (const effect of effects) startCallWork(carryOut(effect, (next) => report(own, next)));
}

/** The whole event holds names, and the key to a room. */
function describe(event: CallEvent): string {
  const logged = { ...("call" in event && event.call), ...event };
  return ["type", "id", "callId", "by", "reason", "push", "because"]
    .flatMap((name) => Object.entries(logged).find(([key]) => key === name)?.[1] ?? [])
    .join(" ");
}

function write(own: Line, { entries, ...calls }: DirectCalls): void {
  if (entries !== useCallHistoryStore.getState().entries) {
    useCallHistoryStore.setState({ entries });
    startCallWork(save(own));
  }
  useCallStore.setState(calls);
}

async function save(own: Line): Promise<void> {
  const history = JSON.stringify(useCallHistoryStore.getState().entries);
  if (own !== line || own.stored === undefined || own.stored === history) return;
  own.stored = history;
  try {
    await setAccountItem("callHistory", history);
    if (own === line) retries.forget("save");
  } catch (error) {
    console.warn("[call] история не записалась:", error);
    own.stored = null;
    if (own === line) retries.later("save", () => startCallWork(save(own)));
  }
}

function readFor(own: Line): Promise<void> {
  own.firstRead ??= read(own);
  return own.firstRead;
}

async function read(own: Line): Promise<void> {
  const items = await Promise.all([getAccountItem("callHistory"), getAccountItem("callHistorySeenAt")]).catch(
    (error) => console.warn("[call] история не прочиталась:", error),
  );
  if (own !== line || own.stay.isOver) return;
  const { waiting = [] } = own;
  own.waiting = undefined;
  if (items) takeOver(own, ...items);
  else retries.later("read", () => startCallWork(read(own)));
  for (const event of waiting) report(own, event);
}

function takeOver(own: Line, history: string | null, seenAt: string | null): void {
  own.stored = history;
  useCallHistoryStore.setState(({ seenAt: seenMeanwhile }) => ({
    seenAt: Math.max(seenMeanwhile, Number(seenAt) || 0),
  }));
  report(own, { type: "restarted", left: parseEntries(history) });
}

export async function clearCallHistory(): Promise<void> {
  line.stored = null;
  useCallHistoryStore.setState({ entries: [], seenAt: 0 });
  await removeAccountItem("callHistory");
  await removeAccountItem("callHistorySeenAt");
}

/** After a sign-out nothing of the account runs or rings. */
export async function leaveAccountCalls({ keepDisk }: ClearOptions): Promise<void> {
  const { activeCall } = useCallStore.getState();
  // The server has hung up for this device, and the history still has to learn how long it was talked.
  if (activeCall && activeCall.type !== "groupCall")
    apply(line, { type: "ended", callId: activeCall.id, reason: "hangup" });
  hangUpLine();
  useCallStore.getState().setIncomingGroupCall(null);
  if (!keepDisk) await clearCallHistory();
}
