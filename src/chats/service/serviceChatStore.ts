// This folder is the read-only chat in which the service itself writes to the user. Its notices are not
// encrypted but signed, and only those whose signature verifies are ever held.

import { bestEffort } from "../../foundation/async/bestEffort";
import { onlyLatest } from "../../foundation/async/onlyLatest";
import { isRecord, parseJson } from "../../foundation/json";
import { now } from "../../platform/clock";
import { create } from "../../platform/store";
import { getAccountItem, removeAccountItem, setAccountItem } from "../../session/account/accountScope";
import { myUserId } from "../../session/account/myUserId";
import { currentStay } from "../../session/account/stay";
import type { ServiceNotice } from "../../wire/service";
import { isExpired, isNotice, mergeById } from "./notices";
import { serviceChatApi } from "./serviceChatApi";
import { ensureVerifierReady, verifyServiceMessage } from "./signature";

export interface ServiceChatSnapshot {
  /** Oldest first. */
  messages: readonly ServiceNotice[];
  /** Notices up to and including this `seq` have been cleared, and are not taken in. */
  startSeq: number;
  lastReadSeq: number;
}

export interface ServiceChatState extends ServiceChatSnapshot {
  /** Nothing is written before, or the stored snapshot would be overwritten unread. */
  hydrated: boolean;
  apply(message: ServiceNotice): Promise<void>;
  hydrate(): Promise<void>;
  refresh(): Promise<void>;
  loadOlder(): Promise<void>;
  markRead(seq: number): Promise<void>;
  applyRemoteRead(seq: number): void;
  clearChat(): Promise<void>;
  unreadCount(): number;
  isEmpty(): boolean;
  clear(options?: { keepDisk?: boolean }): Promise<void>;
}

type Change = (held: ServiceChatSnapshot) => Partial<ServiceChatSnapshot>;

const EMPTY: ServiceChatSnapshot = { messages: [], startSeq: 0, lastReadSeq: 0 };

const seqOr0 = (value: unknown) => (typeof value === "number" ? value : 0);

/** A signature proves who wrote a notice, not that it was meant for this user. */
const isMine = ({ userId }: ServiceNotice) => userId === myUserId();

const isSigned = (value: unknown): value is ServiceNotice => isNotice(value) && verifyServiceMessage(value);

function historyOf(source: unknown, isWanted: (value: unknown) => value is ServiceNotice) {
  if (!isRecord(source) || !Array.isArray(source.messages)) return undefined;
  const { messages, startSeq, lastReadSeq } = source;
  return {
    messages: messages.filter(isWanted),
    startSeq: seqOr0(startSeq),
    lastReadSeq: seqOr0(lastReadSeq),
  };
}

async function readSnapshot(): Promise<ServiceChatSnapshot> {
  return historyOf(parseJson(await getAccountItem("serviceChat")), isNotice) ?? EMPTY;
}

async function fetchPage(offsetSeq?: number): Promise<ServiceChatSnapshot> {
  await ensureVerifierReady();
  const page = historyOf(await serviceChatApi.getHistory(offsetSeq), isSigned);
  if (!page) throw new Error("[service-chat] в ответе сервера нет списка сообщений");
  return { ...page, messages: page.messages.filter(isMine) };
}

export const useServiceChatStore = create<ServiceChatState>()((set, get) => {
  const beginHydration = onlyLatest();

  function commit(change: Change): void {
    set(change);
    const { hydrated, messages, startSeq, lastReadSeq } = get();
    if (!hydrated) return;
    const write = setAccountItem("serviceChat", JSON.stringify({ messages, startSeq, lastReadSeq }));
    bestEffort(write, "[service-chat] снимок не записался:");
  }

  return {
    ...EMPTY,
    hydrated: false,

    async apply(message) {
      const id = message?.id;
      await currentStay().within(ensureVerifierReady());
      if (!isSigned(message)) {
        console.warn("[service-chat] сообщение с невалидной подписью отброшено", id);
        return;
      }
      const { messages, startSeq } = get();
      const isNew = message.seq > startSeq && !messages.some((held) => held.id === id);
      if (!isNew || !isMine(message) || isExpired(message, now())) return;
      commit(() => ({ messages: [...messages, message].sort((a, b) => a.seq - b.seq) }));
    },

    async hydrate() {
      const isLatest = beginHydration();
      const stored = await currentStay().within(ensureVerifierReady().then(readSnapshot));
      if (!isLatest()) return;
      set({ hydrated: true });
      commit((held) => ({
        messages: mergeById(stored.messages, held.messages, now()),
        startSeq: Math.max(stored.startSeq, held.startSeq),
        lastReadSeq: Math.max(stored.lastReadSeq, held.lastReadSeq),
      }));
    },

    async refresh() {
      const page = await currentStay().within(fetchPage());
      commit((held) => ({
        messages: mergeById(page.messages, held.messages, now()).filter(({ seq }) => seq > page.startSeq),
        startSeq: page.startSeq,
        lastReadSeq: Math.max(page.lastReadSeq, held.lastReadSeq),
      }));
    },

    async loadOlder() {
      const [oldest] = get().messages;
      if (!oldest) return;
      const page = await currentStay().within(fetchPage(oldest.seq));
      commit((held) => ({ messages: mergeById(page.messages, held.messages, now()) }));
    },

    async markRead(seq) {
      if (seq <= get().lastReadSeq) return;
      commit(() => ({ lastReadSeq: seq }));
      await serviceChatApi.readHistory(seq);
    },

    applyRemoteRead(seq) {
      if (seq > get().lastReadSeq) commit(() => ({ lastReadSeq: seq }));
    },

    async clearChat() {
      await serviceChatApi.deleteChat();
      commit((held) => {
        const startSeq = held.messages.at(-1)?.seq ?? held.startSeq;
        return { messages: [], startSeq, lastReadSeq: startSeq };
      });
    },

    unreadCount: () => get().messages.filter(({ seq }) => seq > get().lastReadSeq).length,
    isEmpty: () => get().messages.length === 0,

    async clear({ keepDisk = false } = {}) {
      set({ ...EMPTY, hydrated: !keepDisk });
      if (!keepDisk) await removeAccountItem("serviceChat");
    },
  };
});
