import { useEffect, useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { ActivityIndicator } from "../../foundation/trackedToolkit";
import { setTimer } from "../../platform/clock";
import { SecondaryButton } from "../buttons/textButtons";
import { DialogModal } from "../modals/DialogModal";

/** Most scripts come sooner, and a dialog that is gone at once would only flicker. */
const SHOWN_AFTER_MS = 700;

/** Shows that a press was heard though its window is slow to come, and lets the user take it back. */
export function SlowLoad({ onCancel }: { onCancel(): void }) {
  const { colors } = useTheme();
  const [isSlow, setSlow] = useState(false);
  useEffect(() => setTimer(() => setSlow(true), SHOWN_AFTER_MS), []);
  return (
    <DialogModal visible={isSlow} onClose={onCancel}>
      <ActivityIndicator color={colors.brand} aria-label={t("screens.loading")} />
      <SecondaryButton title={t("common.cancel")} onPress={onCancel} />
    </DialogModal>
  );
}
