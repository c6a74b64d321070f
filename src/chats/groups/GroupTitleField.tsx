/*
 * Wraps the shared TextField with the settings of a group title: callers control the text and its
 * handlers, while placeholder, capitals and the 128-character limit stay fixed.
 */
import { t } from "../../foundation/i18n/translate";
import type { TextFieldProps } from "../../uikit/fields/TextField";
import { TextField } from "../../uikit/UiKit";

const GROUP_TITLE_MAX_LENGTH = 128;

export function GroupTitleField(
  props: Pick<TextFieldProps, "value" | "onChangeText" | "onSubmitEditing" | "autoFocus" | "flush">,
) {
  return (
    <TextField
      {...props}
      placeholder={t("chats.groupTitlePlaceholder")}
      maxLength={GROUP_TITLE_MAX_LENGTH}
      autoCapitalize="sentences"
      returnKeyType="done"
    />
  );
}
