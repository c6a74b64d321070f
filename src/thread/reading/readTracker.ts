import type { ThreadItem } from "../../chatdata/thread/threadItems";
import { advanceReadUpTo, retryReadReceipt } from "../../engine/chatEngine";
import type { Stop } from "../../foundation/async/stop";
import { areScreensInSight } from "../../foundation/inSight";
import { useVideoNotePlaybackStore } from "../../media/videoNote/playbackStore";
import { pickAutoplayNote } from "../../media/videoNote/videoNoteRules";
import { noteChatSeen, noteChatUnseen } from "../../notifications/seenChat";
import { readBoundaryOf, readGateOpen } from "./readRules";

export type ReadTracker = ReturnType<typeof createReadTracker>;

/** Decides what the user has read in one conversation. Each conversation needs a tracker of its own. */
export function createReadTracker(conversationId: string) {
  const { setAuto, stopSound } = useVideoNotePlaybackStore.getState();
  const gate = { focused: false, covered: false, jumping: false };
  let visibleItems: readonly ThreadItem[] = [];
  let lastReported = visibleItems;
  let readBoundary = 0;
  let onBack = markVisibleRead;

  function markVisibleRead(): void {
    if (!readGateOpen({ ...gate, appActive: areScreensInSight() })) return;
    noteChatSeen(conversationId);
    const boundary = readBoundaryOf(visibleItems, readBoundary);
    if (boundary === readBoundary) return;
    readBoundary = boundary;
    advanceReadUpTo(conversationId, boundary);
  }

  function chooseAutoplay(): void {
    setAuto(gate.focused && !gate.covered ? pickAutoplayNote(visibleItems) : null);
  }

  return {
    markVisibleRead,
    isJumping: () => gate.jumping,

    /** The listener decides what happens when the list is in sight again after another screen or layer. */
    whenBack(listener: () => void): Stop {
      onBack = listener;
      return () => {
        onBack = markVisibleRead;
      };
    },

    setVisible(items: readonly ThreadItem[]): void {
      visibleItems = items;
      lastReported = items;
      chooseAutoplay();
      markVisibleRead();
    },

    setCovered(covered: boolean): void {
      gate.covered = covered;
      chooseAutoplay();
      if (covered) stopSound();
      else onBack();
    },

    focus(): void {
      gate.focused = true;
      chooseAutoplay();
      onBack();
      retryReadReceipt(conversationId);
    },

    blur(): void {
      gate.focused = false;
      noteChatUnseen();
      chooseAutoplay();
      stopSound();
    },

    /** The rows that the jump leaves behind must not count when it ends. */
    beginJump(): void {
      gate.jumping = true;
      visibleItems = [];
    },

    /** For a jump that moves nothing: the list will not report the same rows again. */
    stayInPlace(): void {
      visibleItems = lastReported;
    },

    endJump(): void {
      gate.jumping = false;
      markVisibleRead();
    },
  };
}
