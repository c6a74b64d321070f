/*
 * Draws one line that says a message was forwarded, and from whom if a name is known. The colour
 * follows the bubble it stands in, own or not.
 */
import { t } from "../../../foundation/i18n/translate";
import { fontSize, spacing, useTheme } from "../../../foundation/theme";
import { Pressable, StyleSheet, Text } from "../../../foundation/trackedToolkit";
import { bubbleTone } from "../../chrome/tone";

/** Who wrote a forwarded message in the first place, as far as that is known. */
export interface ForwardPreview {
  /**
   * A missing or empty name gives the general wording. It has no say in whether the label can be
   * pressed.
   */
  name?: string;
  senderId?: string;
}

interface ForwardLabelProps extends ForwardPreview {
  mine?: boolean;
  onPressAuthor?(userId: string): void;
  onLongPress?(): void;
}

export function ForwardLabel(props: ForwardLabelProps) {
  const { name, senderId, mine = false, onPressAuthor, onLongPress } = props;
  const { colors } = useTheme();
  const label = (
    <Text numberOfLines={1} style={[styles.label, { color: bubbleTone(colors, mine).accent }]}>
      {name ? t("chats.forwardedFrom", { name }) : t("chats.forwarded")}
    </Text>
  );
  // A press needs both an id to open and a handler. Otherwise the label stays plain text and
  // leaves touches to the frame around it.
  if (!senderId || !onPressAuthor) return label;
  return (
    <Pressable
      role="button"
      onPress={() => onPressAuthor(senderId)}
      onLongPress={onLongPress}
      style={styles.button}
    >
      {label}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { maxWidth: "100%" },
  label: { marginBottom: spacing.xs, fontSize: fontSize.sm, fontStyle: "italic" },
});
