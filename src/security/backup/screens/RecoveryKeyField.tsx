/*
 * Wraps the shared text field with settings for typing a recovery key; the caller's props are
 * spread last, so they override these defaults.
 */
import { t } from "../../../foundation/i18n/translate";
import type { TextFieldProps } from "../../../uikit/fields/TextField";
import { TextField } from "../../../uikit/UiKit";

export function RecoveryKeyField(props: TextFieldProps) {
  return (
    <TextField
      accessibilityLabel={t("backup.recoveryTitle")}
      placeholder="XXXX-XXXX-…"
      multiline
      rows={3}
      autoCapitalize="characters"
      autoComplete="off"
      autoCorrect={false}
      {...props}
    />
  );
}
