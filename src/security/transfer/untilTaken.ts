import { isFinalFailure } from "../../engine/e2ee/errors";
import { createRetries } from "../../foundation/async/retries";
import { isRefusal } from "../../foundation/errors/errorBody";
import { currentStay } from "../../session/account/stay";

/** Each may fetch the whole history anew, so they have to end. The next start of the app goes on. */
const MAX_TRIES = 8;

/** Takes in a history that waits for this device. Nobody would ask for it again, so a failed try is repeated. */
export async function untilTaken<History>(take: () => Promise<History>): Promise<History> {
  const stay = currentStay();
  const retries = createRetries();
  for (let tries = 1; ; tries++) {
    try {
      return await take();
    } catch (error) {
      if (isRefusal(error) || isFinalFailure(error) || tries === MAX_TRIES || stay.isOver) throw error;
      console.warn("[transfer] историю принять не удалось, повторю:", error);
      await new Promise<void>((repeat) => retries.later("take", repeat));
    }
  }
}
