// The two notes that stand where a message is not shown.
import { tombstoneText } from "../../chatdata/previews/messagePreview";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles } from "../../foundation/theme";
import { Text } from "../../foundation/trackedToolkit";
import type { KindBubbleProps } from "./bubbleProps";
import { Plaque } from "./parts/frames";

/**
 * The long press sits on the plaque and not on the text, so the whole box answers to it.
 */
export function Tombstone({ message, onLongPress }: KindBubbleProps) {
  const styles = useStyles();
  return (
    <Plaque onLongPress={onLongPress}>
      <Text style={styles.note}>{tombstoneText(message)}</Text>
    </Plaque>
  );
}

/**
 * Only the nested link calls onRevealVeil. The plaque gets no onPress, so a tap beside the link
 * reveals nothing, and the hint about the menu stays, since menuHint drops it where a press has a
 * use of its own.
 */
export function ReportVeilBubble({ onRevealVeil, onLongPress }: KindBubbleProps) {
  const styles = useStyles();
  return (
    <Plaque onLongPress={onLongPress}>
      <Text style={styles.note}>
        {`${t("report.veil.text")} · `}
        <Text accessibilityRole="link" style={styles.reveal} onPress={onRevealVeil}>
          {t("report.veil.show")}
        </Text>
      </Text>
    </Plaque>
  );
}

/**
 * The link is nested in the note and inherits its size and italics, so reveal has to set fontStyle
 * back to normal.
 */
const useStyles = makeStyles(({ colors }) => ({
  note: { fontSize: fontSize.md, fontStyle: "italic", color: colors.muted },
  reveal: { fontStyle: "normal", fontWeight: fontWeight.semibold, color: colors.brand },
}));
