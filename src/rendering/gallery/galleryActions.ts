/*
 * Chooses the menu's actions for a message: a table answers for each action by itself, then one
 * filter applies the thread's rule and keeps the fixed order.
 */
import type { ChatMessage } from "../../chatdata/model/message";
import { canReact } from "../../chatdata/reactions/reactionRules";
import {
  canDeleteForAll,
  canDeleteForMe,
  isAllowedInThread,
  isForwardable,
} from "../../chats/actions/messageRules";

/**
 * The type is derived from this list, so a new entry doesn't compile until the table in
 * galleryActions answers for it.
 */
const GALLERY_ACTIONS = [
  "reply",
  "forward",
  "showInChat",
  "share",
  "saveToGallery",
  "deleteForMe",
  "deleteForAll",
] as const;

export type GalleryAction = (typeof GALLERY_ACTIONS)[number];

interface GalleryActionFacts {
  myUserId: string;
  fileReady: boolean;
  /** Downloads are then copied to the device's gallery already. */
  autoSaveToGallery: boolean;
  readOnly: boolean;
}

/** In the order of the menu. */
export function galleryActions(message: ChatMessage, facts: GalleryActionFacts): GalleryAction[] {
  // A file that is still on the device no longer counts once its message is deleted.
  const hasFile = facts.fileReady && !message.deleted;
  const offered: Record<GalleryAction, boolean> = {
    reply: canReact(message),
    forward: isForwardable(message),
    showInChat: true,
    share: hasFile,
    saveToGallery: hasFile && !facts.autoSaveToGallery,
    deleteForMe: canDeleteForMe(message),
    deleteForAll: canDeleteForAll(message, facts.myUserId),
  };
  return GALLERY_ACTIONS.filter((action) => offered[action] && isAllowedInThread(action, facts.readOnly));
}
