import type { ChatMessage } from "../../chatdata/model/message";
import { toMarkdown } from "../../content/richText";
import { create, type StoreApi } from "../../platform/store";
import type { PendingAttachment } from "../composer/pendingAttachment";

/** What the user has put together and not sent yet. At most one of the two targets is set. */
export interface Draft {
  text: string;
  attachments: readonly PendingAttachment[];
  editTarget?: ChatMessage;
  replyTarget?: ChatMessage;
}

export interface DraftState extends Draft {
  /** A text or an edit is on its way. */
  sending: boolean;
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
  return create<DraftState>()((set) => ({
    text: "",
    attachments: [],
    sending: false,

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
