import type { ReactNode } from "react";
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { now } from "../../../platform/clock";
import { useLimitsStore } from "../../../session/account/limitsStore";
import { useMyUserId } from "../../../session/account/myUserId";
import { useDeviceCapabilities } from "../../../uikit/device/devicePerformance";
import type { StreakView } from "../../../uikit/streaks/streakView";
import { periodLeftMs } from "../../../wire/streakTime";
import { streakState } from "../streakState";
import { useStreakClock } from "../useStreakClock";
import { useStreakConfig } from "../useStreakConfig";
import type { CardFacts } from "./cardRules";

/** Callers draw the avatar that they pass at this size. */
export const STREAK_CARD_ART = 64;

export interface StreakCardProps extends CardFacts {
  conversationId: string;
  view: StreakView;
  avatar: ReactNode;
  animate: boolean;
}

/** Gives what the card says of a conversation at the present moment. */
export function useStreakCard(conversation: ConversationMeta): Omit<StreakCardProps, "avatar"> {
  const config = useStreakConfig();
  const myUserId = useMyUserId() ?? "";
  const restores = useLimitsStore((state) => state.limits?.streakRestores);
  const animate = useDeviceCapabilities().decorativeAnimations;
  // The clock only redraws the card. The time that it holds may be minutes old, and the card shows minutes.
  useStreakClock([conversation], config);

  const time = now();
  const view = streakState(conversation.streak, time, myUserId, config);
  return {
    conversationId: conversation.id,
    view,
    periodLeftMs: periodLeftMs(conversation.streak, time, config.pauses),
    restoreLeftMs: view.restoreUntil === null ? null : view.restoreUntil - time,
    restores,
    animate,
  };
}
