import { create } from "../../platform/store";
import type { PendingAttachment } from "./pendingAttachment";

export interface ShareDraft {
  text?: string;
  fileCount: number;
  /** The files are still being copied while the user picks a chat. Those that fail are left out. */
  attachments: Promise<PendingAttachment[]>;
}

interface ShareDraftState {
  draft: ShareDraft | null;
  set(draft: ShareDraft): void;
  /** Takes the draft out, so that it reaches one chat at most. */
  claim(): ShareDraft | null;
  clear(): void;
}

/** What another app has shared into this one, until a chat takes it over. */
export const useShareDraftStore = create<ShareDraftState>()((set, get) => ({
  draft: null,
  set: (draft) => set({ draft }),
  claim() {
    const { draft } = get();
    if (draft) set({ draft: null });
    return draft;
  },
  clear: () => set({ draft: null }),
}));
