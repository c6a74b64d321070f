import { useChatStore } from "../../chatdata/chatData";
import { addrKey, type MessageRef } from "../../chatdata/model/message";
import { onlyLatest } from "../../foundation/async/onlyLatest";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { onFrame, setTimer } from "../../platform/clock";
import { pressOver } from "../../platform/pressOver";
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
  let latestJump = Promise.resolve();
  let cancelFading: (() => void) | undefined;

  function jump(steps: (isLatest: () => boolean) => Promise<void>): Promise<void> {
    const isLatest = beginJump();
    tracker.beginJump();
    latestJump = steps(isLatest).finally(() => {
      if (isLatest()) tracker.endJump();
    });
    return latestJump;
  }

  const jumpsToLatest = () => useChatStore.getState().latestJumps[conversationId];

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

  async function goToFirstUnread(
    isLatest: () => boolean,
    scroll: ScrollToMessageOptions = UNREAD_JUMP_SCROLL,
  ): Promise<void> {
    const first = await useChatStore.getState().firstUnreadOf(conversationId);
    if (!isLatest()) return;
    if (!first) return tracker.stayInPlace();
    onFirstUnread(first);
    await jumpToAddress(first, { highlight: false, scroll });
  }

  return {
    jumpToAddress,
    jumpToFirstUnread: () => jump(goToFirstUnread),

    /** Only a reader at the end is moved: the list has carried them past what they have not seen. */
    async meetUnread(): Promise<void> {
      const released = pressOver();
      const sentBefore = jumpsToLatest();
      // A jump that is under way may lead to a message that the user has asked for.
      await latestJump;
      await jump(async (isLatest) => {
        await released;
        // In its first frame, the list does not know yet that it stands at its end.
        await nextFrame();
        // The press may have sent a message, which has to stay in sight.
        const hasSent = jumpsToLatest() !== sentBefore;
        if (!hasSent && list()?.isAtEnd())
          await goToFirstUnread(isLatest, { ...UNREAD_JUMP_SCROLL, orEnd: true });
        else if (isLatest()) tracker.stayInPlace();
      });
    },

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
