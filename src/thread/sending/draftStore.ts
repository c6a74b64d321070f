import type { ChatMessage } from "../../chatdata/model/message";
import { toMarkdown } from "../../content/richText";
import { createSerialQueue, type SerialQueue } from "../../platform/serialQueue";
import { create, type StoreApi } from "../../platform/store";
import { currentStay, type Stay } from "../../session/account/stay";
import type { PendingAttachment } from "../composer/pendingAttachment";

/** What the user has put together and not sent yet. At most one of the two targets is set. */
export interface Draft {
  text: string;
  attachments: readonly PendingAttachment[];
  editTarget?: ChatMessage;
  /** What the edit has taken the place of, and what comes back when it ends. */
  textBeforeEdit?: string;
  replyTarget?: ChatMessage;
}

/** What a send that failed gives back to the composer. */
export type Unsent = Partial<Draft> | undefined;

export interface DraftState extends Draft {
  /** A file or a recording may be stored only after a sign-out, and must not go out in the name of the next user. */
  stay: Stay;
  /** The files that were chosen, but are still being copied. */
  arriving: number;
  /** A text or an edit is on its way. */
  sending: boolean;
  /**
   * Keeps `sending` up until the send, which must not fail, and all those beside it have ended. What they
   * could not send then comes back in the order in which it was written.
   */
  trackSend(send: () => Promise<Unsent>): Promise<void>;
  inTurn: SerialQueue;
  /** Grows with each reply and edit that the user begins, on the same message too. */
  timesBegun: number;
  startReply(message: ChatMessage): void;
  cancelReply(): void;
  startEdit(message: ChatMessage): void;
  /** Whether it is given up or sent. */
  endEdit(): void;
  attach(attachments: readonly PendingAttachment[]): void;
  /** Counts what the work has chosen as arriving until the work has ended. */
  trackArrival(work: (onChosen: (count: number) => void) => Promise<void>): Promise<void>;
  arrived(): Promise<void>;
  /** Takes back what could not be sent, and loses nothing that the user has added since. */
  giveBack(unsent: Partial<Draft>): void;
}

export type DraftStore = StoreApi<DraftState>;

/** One for each open thread. It is a store so that a keystroke redraws the composer and nothing else. */
export function createDraftStore(): DraftStore {
  let sends: Promise<Unsent>[] = [];
  return create<DraftState>()((set, get, store) => ({
    stay: currentStay(),
    text: "",
    attachments: [],
    arriving: 0,
    sending: false,
    timesBegun: 0,

    async trackSend(send) {
      set({ sending: true });
      const awaited = [...sends, send()];
      sends = awaited;
      const unsent = (await Promise.all(awaited)).filter((one) => one !== undefined);
      if (sends !== awaited) return;
      sends = [];
      set((draft) => ({ ...unsent.reduceRight<Draft>(withUnsent, draft), sending: false }));
    },
    inTurn: createSerialQueue(),
    startReply: (replyTarget) =>
      set((draft) => ({ ...withoutEdit(draft), replyTarget, timesBegun: draft.timesBegun + 1 })),
    cancelReply: () => set({ replyTarget: undefined }),
    startEdit(editTarget) {
      const { body, entities } = editTarget;
      set((draft) => ({
        editTarget,
        textBeforeEdit: withoutEdit(draft).text,
        replyTarget: undefined,
        text: toMarkdown({ body, entities }),
        timesBegun: draft.timesBegun + 1,
      }));
    },
    endEdit: () => set(withoutEdit),
    attach: (added) => set(({ attachments }) => ({ attachments: [...attachments, ...added] })),
    async trackArrival(work) {
      let chosen = 0;
      const count = (change: number) => set(({ arriving }) => ({ arriving: arriving + change }));
      try {
        await work((number) => {
          chosen = number;
          count(chosen);
        });
      } finally {
        count(-chosen);
      }
    },
    async arrived() {
      if (get().arriving === 0) return;
      await new Promise<void>((resolve) => {
        const stop = store.subscribe(({ arriving }) => {
          if (arriving > 0) return;
          stop();
          resolve();
        });
      });
    },
    giveBack: (unsent) => set((draft) => withUnsent(draft, unsent)),
  }));
}

function withoutEdit(draft: Draft): Draft {
  if (!draft.editTarget) return draft;
  return { ...draft, text: draft.textBeforeEdit ?? "", textBeforeEdit: undefined, editTarget: undefined };
}

function withUnsent(draft: Draft, unsent: Partial<Draft>): Draft {
  const { text = "", editTarget, replyTarget } = unsent;
  const kept = { ...draft, attachments: [...(unsent.attachments ?? []), ...draft.attachments] };
  const above = (written = "") => [text, written].filter(Boolean).join("\n");
  // It waits for the end of an edit, or it would be saved into that message.
  if (draft.editTarget) return { ...kept, textBeforeEdit: above(draft.textBeforeEdit) };
  if (draft.replyTarget) return { ...kept, text: above(draft.text) };
  if (editTarget) return { ...kept, text, editTarget, textBeforeEdit: draft.text };
  return { ...kept, text: above(draft.text), replyTarget };
}
