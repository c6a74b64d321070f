// This folder is the read-only chat in which the service itself writes to the user. Its notices are not
// encrypted but signed, and only those whose signature verifies are ever held.

import { quietly } from "../../foundation/async/quietly";
import { isRecord } from "../../foundation/json";
import type { Change } from "../../foundation/keepValue";
import { noteServiceChatSeen } from "../../notifications/seenChat";
import { now } from "../../platform/clock";
import { createAccountStore } from "../../session/account/accountStore";
import { accountItem, keepForAccount } from "../../session/account/keepForAccount";
import { myUserId } from "../../session/account/myUserId";
import { currentStay } from "../../session/account/stay";
import type { ServiceNotice } from "../../wire/service";
import { isNotice, mergeById } from "./notices";
import { serviceChatApi } from "./serviceChatApi";
import { ensureVerifierReady, verifyServiceMessage } from "./signature";

/**
 * The part of the state that is kept for the account; the rest of the store is methods that read
 * or change it.
 */
export interface ServiceChatSnapshot {
  /** Oldest first. */
  messages: readonly ServiceNotice[];
  /** Notices up to and including this `seq` have been cleared, and are not taken in. */
  startSeq: number;
  /**
   * Notices with a greater `seq` count as unread.
   */
  lastReadSeq: number;
}

export interface ServiceChatState extends ServiceChatSnapshot {
  /**
   * Takes in one notice. A bad signature is dropped with a warning, another user's notice without
   * one.
   */
  apply(message: ServiceNotice): Promise<void>;
  hydrate(): Promise<unknown>;
  refresh(): Promise<void>;
  loadOlder(): Promise<void>;
  /**
   * Rejects when the server cannot be told, though the local mark has moved by then.
   */
  markRead(seq: number): Promise<void>;
  /**
   * Moves the mark as `markRead` does, but without a request to the server.
   */
  applyRemoteRead(seq: number): void;
  clearChat(): Promise<void>;
  unreadCount(): number;
  isEmpty(): boolean;
}

const EMPTY: ServiceChatSnapshot = { messages: [], startSeq: 0, lastReadSeq: 0 };

const seqOr0 = (value: unknown) => (typeof value === "number" ? value : 0);

/** A signature proves who wrote a notice, not that it was meant for this user. */
const isMine = ({ userId }: ServiceNotice) => userId === myUserId();

/**
 * The shape is checked first, so the verifier only gets fields of the expected types. Callers must
 * have awaited `ensureVerifierReady`.
 */
const isSigned = (value: unknown): value is ServiceNotice => isNotice(value) && verifyServiceMessage(value);

/**
 * Gives undefined when there is no message list at all, whereas a single unwanted message is just
 * left out.
 */
function historyOf(source: unknown, isWanted: (value: unknown) => value is ServiceNotice) {
  if (!isRecord(source) || !Array.isArray(source.messages)) return undefined;
  const { messages, startSeq, lastReadSeq } = source;
  return {
    messages: messages.filter(isWanted),
    startSeq: seqOr0(startSeq),
    lastReadSeq: seqOr0(lastReadSeq),
  };
}

/**
 * Stored notices are checked for shape only, as their signatures were verified before they were
 * taken in. Merging with an empty list sorts them and drops those that have expired since.
 */
function parseSnapshot(stored: unknown): ServiceChatSnapshot {
  const snapshot = historyOf(stored, isNotice) ?? EMPTY;
  return { ...snapshot, messages: mergeById(snapshot.messages, [], now()) };
}

async function fetchPage(offsetSeq?: number): Promise<ServiceChatSnapshot> {
  await ensureVerifierReady();
  const page = historyOf(await serviceChatApi.getHistory(offsetSeq), isSigned);
  // A malformed answer must not pass for an empty history, since `refresh` would then take over
  // its zero `startSeq`.
  if (!page) throw new Error("[service-chat] в ответе сервера нет списка сообщений");
  return { ...page, messages: page.messages.filter(isMine) };
}

export const useServiceChatStore = createAccountStore<ServiceChatState>((set, get) => {
  const snapshot = keepForAccount(accountItem("serviceChat"), parseSnapshot, (held) => set(held));

  // A rule gets the held snapshot and returns the next one. The result is discarded, so the
  // store's methods do not wait for it.
  const change = (rule: Change<ServiceChatSnapshot>) => void snapshot().change(rule);

  // The held notices are the preferred side of the merge, so a notice that comes again under a
  // known id does not replace its held copy.
  function take(notices: readonly ServiceNotice[]): void {
    const at = now();
    change((held) => {
      const wanted = notices.filter(({ seq }) => seq > held.startSeq);
      return { ...held, messages: mergeById(wanted, held.messages, at) };
    });
  }

  // Returning `held` itself leaves the snapshot as it is when the mark would not move forward.
  const noteRead = (seq: number) =>
    change((held) => (seq > held.lastReadSeq ? { ...held, lastReadSeq: seq } : held));

  return {
    ...EMPTY,

    async apply(message) {
      // Read before the check, because the failed type guard narrows `message` to `never`. The
      // value may also be null at run time.
      const id = message?.id;
      // If the stay ends during the wait, this rejects with `StayOverError`, and nothing below
      // touches the next sign-in's state.
      await currentStay().within(ensureVerifierReady());
      if (!isSigned(message))
        return console.warn("[service-chat] сообщение с невалидной подписью отброшено", id);
      if (isMine(message)) take([message]);
    },

    hydrate: () => quietly(snapshot().read()),

    async refresh() {
      const page = await currentStay().within(fetchPage());
      const at = now();
      // The server decides `startSeq`, while the read mark takes the greater value. With 1 and 2
      // held, a page of 2 and 3 with `startSeq` 1 leaves the held 2 and the new 3. Held notices
      // absent from the page stay if they lie past `startSeq`.
      change((held) => ({
        messages: mergeById(page.messages, held.messages, at).filter(({ seq }) => seq > page.startSeq),
        startSeq: page.startSeq,
        lastReadSeq: Math.max(page.lastReadSeq, held.lastReadSeq),
      }));
    },

    async loadOlder() {
      const [oldest] = get().messages;
      // Only the notices of an older page are used, not its marks. An empty chat has no place to
      // continue from, so nothing is asked.
      if (oldest) take((await currentStay().within(fetchPage(oldest.seq))).messages);
    },

    async markRead(seq) {
      // Comes before the early return, so that opening a chat that is already read is noted too.
      noteServiceChatSeen();
      if (seq <= get().lastReadSeq) return;
      noteRead(seq);
      await serviceChatApi.readHistory(seq);
    },

    applyRemoteRead: noteRead,

    async clearChat() {
      // The server goes first: if it fails, the held notices stay. Its answer is not bound to the
      // stay by `within`.
      await serviceChatApi.deleteChat();
      change((held) => {
        // Taken from what is held when the rule runs. Clearing notices 2 and 3 gives 3 for both
        // marks, so neither is taken in again; an empty chat keeps its earlier `startSeq`.
        const startSeq = held.messages.at(-1)?.seq ?? held.startSeq;
        return { messages: [], startSeq, lastReadSeq: startSeq };
      });
    },

    unreadCount: () => get().messages.filter(({ seq }) => seq > get().lastReadSeq).length,
    isEmpty: () => get().messages.length === 0,
  };
});
