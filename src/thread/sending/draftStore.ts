import type { ChatMessage } from "../../chatdata/model/message";
import { toMarkdown } from "../../content/richText";
import { createSerialQueue, type SerialQueue } from "../../platform/serialQueue";
import { create, type StoreApi } from "../../platform/store";
import type { PendingAttachment } from "../composer/pendingAttachment";

/** What the user has put together and not sent yet. At most one of the two targets is set. */
export interface Draft {
  text: string;
  attachments: readonly PendingAttachment[];
  editTarget?: ChatMessage;
  replyTarget?: ChatMessage;
}

/** What a send that failed gives back to the composer. */
export type Unsent = Partial<Draft> | undefined;

export interface DraftState extends Draft {
  /** A text or an edit is on its way. */
  sending: boolean;
  /**
   * Keeps `sending` up until the send, which must not fail, and all those beside it have ended. What they
   * could not send then comes back in the order in which it was written.
   */
  trackSend(send: () => Promise<Unsent>): Promise<void>;
  inTurn: SerialQueue;
  startReply(message: ChatMessage): void;
  cancelReply(): void;
  startEdit(message: ChatMessage): void;
  cancelEdit(): void;
  attach(attachments: readonly PendingAttachment[]): void;
  /** Takes back what could not be sent, and loses nothing that the user has added since. */
  giveBack(unsent: Partial<Draft>): void;
}

export type DraftStore = StoreApi<DraftState>;

/** One for each open thread. It is a store so that a keystroke redraws the composer and nothing else. */
export function createDraftStore(): DraftStore {
  let sends: Promise<Unsent>[] = [];
  return create<DraftState>()((set) => ({
    text: "",
    attachments: [],
    sending: false,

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
    startReply: (replyTarget) => set({ replyTarget, editTarget: undefined }),
    cancelReply: () => set({ replyTarget: undefined }),
    startEdit(editTarget) {
      const { body, entities } = editTarget;
      set({ editTarget, replyTarget: undefined, text: toMarkdown({ body, entities }) });
    },
    cancelEdit: () => set({ editTarget: undefined, text: "" }),
    attach: (added) => set(({ attachments }) => ({ attachments: [...attachments, ...added] })),
    giveBack: (unsent) => set((draft) => withUnsent(draft, unsent)),
  }));
}

function withUnsent(draft: Draft, unsent: Partial<Draft>): Draft {
  const { editTarget, replyTarget } = draft.editTarget || draft.replyTarget ? draft : unsent;
  return {
    text: [unsent.text, draft.text].filter(Boolean).join("\n"),
    attachments: [...(unsent.attachments ?? []), ...draft.attachments],
    editTarget,
    replyTarget,
  };
}
