import type { AnswerOf, InputOf } from "../../src/wire/api";
import { streakPhase } from "../../src/wire/streakTime";
import { limitsOf, raiseConfigVersion } from "../accounts/configuration";
import type { Caller } from "../backend";
import { isReadOnly, membershipOf } from "../chats/conversations";
import { refuse } from "../core/refusal";
import { DAY_MS, findUnexpired } from "../core/time";
import { streakConfig } from "./config";
import { presentPeriod, setStreak, streakOf, withoutHalf } from "./counting";

const RANDOM_ID_LIFE_MS = DAY_MS;

/** Takes a free restore, or else one that was paid for. Returns false when there is neither. */
function spendRestore({ backend, account }: Caller): boolean {
  const restores = limitsOf(account).streakRestores;
  const source = (["freeLeft", "credits"] as const).find((name) => restores[name] > 0);
  if (!source) return false;
  account.limits.streakRestores = { ...restores, [source]: restores[source] - 1 };
  raiseConfigVersion(backend);
  return true;
}

/** Only a request that has restored is remembered; one that was told to pay is judged anew when it returns. */
export function restoreStreak(
  caller: Caller,
  { conversationId, randomId }: InputOf<"chat.restoreStreak">,
): AnswerOf<"chat.restoreStreak"> {
  const { backend, account } = caller;
  const { conversation } = membershipOf(caller, conversationId);
  const now = backend.now();
  const streak = streakOf(conversation);
  const requestKey = JSON.stringify([account.id, conversationId, randomId]);
  if (findUnexpired(backend.state.streakRestores, requestKey, now)) return { type: "streakRestored", streak };

  const config = streakConfig(backend);
  if (!config.enabled) refuse("STREAKS_DISABLED");
  // Where nobody can write, a restore would be spent on a streak that must break again.
  const canGoOn = !conversation.closed && !isReadOnly(conversation, account);
  if (!canGoOn || streakPhase(streak, now, config).kind !== "broken") refuse("STREAK_NOT_RESTORABLE");
  if (!spendRestore(caller)) {
    if (!limitsOf(account).streakRestores.paidEnabled) refuse("STREAK_RESTORE_UNAVAILABLE");
    return { type: "streakRestorePaymentRequired" };
  }

  const restored = { ...withoutHalf(streak), lastPeriod: presentPeriod(streak, now, config.pauses) - 1 };
  backend.state.streakRestores.set(requestKey, { expiresAt: now + RANDOM_ID_LIFE_MS });
  setStreak(backend, conversation, restored, account.id);
  return { type: "streakRestored", streak: restored };
}
