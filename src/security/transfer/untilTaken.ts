import { isFinalFailure } from "../../engine/e2ee/errors";
import { createRetries } from "../../foundation/async/retries";
import { isRefusal } from "../../foundation/errors/errorBody";
import { onReturn } from "../../foundation/onReturn";
import { create } from "../../platform/store";
import { currentStay, type Stay } from "../../session/account/stay";

/** Each may fetch the whole history anew. After them, only a connection or a user that returns begins another. */
const TRIES_IN_A_ROW = 8;

export interface LateHistory {
  /** A history is late in this stay, because a try to take it in has failed. */
  stay: Stay | null;
  /**
   * Another try would end the same way. Still the next start makes one, for as long as the server keeps the history and
   * the user has neither answered for the saved backup nor closed the notice.
   */
  isLost: boolean;
  /** Keeps later starts from trying again. It never fails. */
  giveUp(stay: Stay): Promise<void>;
}

const IN_TIME: LateHistory = { stay: null, isLost: false, giveUp: async () => undefined };

export const useLateHistoryStore = create<LateHistory>()(() => IN_TIME);

/** The other device has not sent the history for as long as the server would have this one wait. */
export class HistoryNotSentError extends Error {
  override readonly name = "HistoryNotSentError";
}

const isFinal = (error: unknown) =>
  error instanceof HistoryNotSentError || isRefusal(error) || isFinalFailure(error);

/**
 * Takes in a history that waits for this device. Nobody would ask for it again, so a failed try is repeated.
 * `onHeldUp` is called when this has begun to take long.
 */
export async function untilTaken<History>(
  take: () => Promise<History>,
  giveUp: LateHistory["giveUp"],
  onHeldUp?: () => unknown,
): Promise<History> {
  const stay = currentStay();
  const retries = createRetries();
  for (let tries = 1; ; tries++) {
    try {
      const history = await stay.within(take);
      useLateHistoryStore.setState(IN_TIME);
      return history;
    } catch (error) {
      if (stay.isOver) throw error;
      const isLost = isFinal(error);
      useLateHistoryStore.setState({ stay, isLost, giveUp });
      if (isLost) throw error;
      console.warn("[transfer] историю принять не удалось, повторю:", error);
    }
    if (tries === TRIES_IN_A_ROW) onHeldUp?.();
    if (tries < TRIES_IN_A_ROW) await retries.due("take");
    else await nextReturn();
  }
}

/** For when the user has closed the notice about it, or has answered for the saved backup. It never fails. */
export async function giveUpLostHistory(stay: Stay): Promise<void> {
  const late = useLateHistoryStore.getState();
  if (!late.isLost || late.stay !== stay) return;
  useLateHistoryStore.setState(IN_TIME);
  await late.giveUp(stay);
}

function nextReturn(): Promise<void> {
  return new Promise((resolve) => {
    const stop = onReturn(() => {
      stop();
      resolve();
    });
  });
}
