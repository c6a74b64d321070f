import { nothing, nothingLater } from "./defaults";

export interface SharedAttachment {
  mediaKind: "photo" | "video" | "audio" | "file";
  /** The app's own copy. */
  srcPath: string;
  mime: string;
  fileName?: string;
}

export interface ShareDraft {
  text?: string;
  /** The files are still being copied while the user picks a chat. */
  attachments: Promise<SharedAttachment[]>;
}

/** Media on their way out, and what other apps share into this one. */
export interface MediaPorts {
  hydrateMediaSettings(): Promise<void>;
  startMediaQueue(): void;
  stopMediaQueue(): void;
  isOverAccountLimit(sizeBytes: number): boolean;
  alertMediaTooLarge(): void;
  extForMime(mime: string): string;

  heldShareDraft(): unknown;
  setShareDraft(draft: ShareDraft): void;
  clearShareDraft(): void;
}

export const quietMedia: MediaPorts = {
  hydrateMediaSettings: nothingLater,
  startMediaQueue: nothing,
  stopMediaQueue: nothing,
  isOverAccountLimit: () => false,
  alertMediaTooLarge: nothing,
  extForMime: () => "bin",

  heldShareDraft: nothing,
  setShareDraft: nothing,
  clearShareDraft: nothing,
};
