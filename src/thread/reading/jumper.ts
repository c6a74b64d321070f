import { useChatStore } from "../../chatdata/chatData";
import { addrKey, type MessageRef } from "../../chatdata/model/message";
import { onlyLatest } from "../../foundation/async/onlyLatest";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { onFrame, setTimer } from "../../platform/clock";
import type { MessageListHandle, ScrollToMessageOptions } from "../../rendering/list/messageListProps";
import type { ReadTracker } from "./readTracker";

export const JUMP_HIGHLIGHT_MS = 1600;
/** The divider stands near the top, with the unread messages under it. */
export const UNREAD_JUMP_SCROLL = { viewPosition: 0.9, withUnreadDivider: true };

export interface JumpOptions {
  highlight?: boolean;
  scroll?: ScrollToMessageOptions;
}

/** Resolves when the list has settled, or the jump was given up. */
export type JumpToAddress = (address: MessageRef, options?: JumpOptions) => Promise<void>;

export interface JumperDeps {
  conversationId: string;
  tracker: Pick<ReadTracker, "beginJump" | "stayInPlace" | "endJump">;
  list(): MessageListHandle | null;
  onHighlight(key: string | undefined): void;
  onFirstUnread(address: MessageRef): void;
}

/** Jumps may overlap. Only the latest highlights, scrolls, and lets reading go on. */
export function createJumper({ conversationId, tracker, list, onHighlight, onFirstUnread }: JumperDeps) {
  const beginJump = onlyLatest();
  let cancelFading: (() => void) | undefined;

  async function jump(steps: (isLatest: () => boolean) => Promise<void>): Promise<void> {
    const isLatest = beginJump();
    tracker.beginJump();
    try {
      await steps(isLatest);
    } finally {
      if (isLatest()) tracker.endJump();
    }
  }

  function highlightBriefly(address: MessageRef): void {
    cancelFading?.();
    onHighlight(addrKey(address));
    cancelFading = setTimer(() => onHighlight(undefined), JUMP_HIGHLIGHT_MS);
  }

  const jumpToAddress: JumpToAddress = (address, { highlight = true, scroll } = {}) =>
    jump(async (isLatest) => {
      const result = await useChatStore.getState().jumpToMessage(conversationId, address);
      if (result === "notFound") Alert.alert(t("chats.jump.notFound"));
      if (!isLatest()) return;
      if (result !== "shown") return tracker.stayInPlace();
      if (highlight) highlightBriefly(address);
      // The list has to draw the new window before it can find a row in it.
      await nextFrame();
      if (isLatest()) await list()?.scrollToMessage(address.senderId, address.msgId, scroll);
    });

  return {
    jumpToAddress,

    jumpToFirstUnread: () =>
      jump(async (isLatest) => {
        const first = await useChatStore.getState().firstUnreadOf(conversationId);
        if (!first || !isLatest()) return;
        onFirstUnread(first);
        await jumpToAddress(first, { highlight: false, scroll: UNREAD_JUMP_SCROLL });
      }),

    abandon(): void {
      beginJump();
      cancelFading?.();
    },
  };
}

function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    const stop = onFrame(() => {
      stop();
      resolve();
    });
  });
}
