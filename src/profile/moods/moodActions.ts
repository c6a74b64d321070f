// What the mood controls ask of the store. None of these rejects: the user or the log is told of a failure.

import { untilDone } from "../../foundation/async/retries";
import { t } from "../../foundation/i18n/translate";
import { confirmDestructive } from "../../uikit/modals/confirmDestructive";
import { alertMoodFailure } from "./alertMoodFailure";
import { useMoodPhotosStore } from "./moodPhotosStore";

/**
 * Called afresh by each action, so that none works on an old state.
 */
const store = useMoodPhotosStore.getState;

const alertSwitchFailure = (error: unknown) => alertMoodFailure(error, "", t("mood.switchFailed"));

export const loadMoods = () => untilDone(store().refresh, "[mood] не удалось загрузить набор:");

/**
 * Nothing is logged here, because the store warns about a failed switch itself before it rejects.
 */
export const activateMood = (moodId: string, hours: number) =>
  store().activate(moodId, hours).catch(alertSwitchFailure);

export const clearMood = () => store().clear().catch(alertSwitchFailure);

/**
 * Returns at once; the deletion runs only from the callback given to the confirmation.
 */
export function confirmMoodDeletion(moodId: string): void {
  const question = { title: t("mood.delete"), message: t("mood.deleteText"), button: t("common.delete") };
  confirmDestructive(question, async () => {
    try {
      await store().remove(moodId);
    } catch (error) {
      // The store does not log a failed removal as it does a failed switch, so it is logged here.
      console.warn("[mood] не удалось удалить:", error);
      alertMoodFailure(error, t("mood.deleteFailed"));
    }
  });
}
