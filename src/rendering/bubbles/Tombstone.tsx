/*
 * Shows the note for a deleted message in muted italics on a neutral plaque, which takes the long
 * press. The wording comes from tombstoneText, so nothing here reads the message's body.
 */
import { tombstoneText } from "../../chatdata/previews/messagePreview";
import { fontSize, makeStyles } from "../../foundation/theme";
import { Text } from "../../foundation/trackedToolkit";
import type { KindBubbleProps } from "./bubbleProps";
import { Plaque } from "./parts/frames";

export function Tombstone({ message, onLongPress }: KindBubbleProps) {
  const styles = useStyles();
  return (
    <Plaque onLongPress={onLongPress}>
      <Text style={styles.note}>{tombstoneText(message)}</Text>
    </Plaque>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  note: { fontSize: fontSize.md, fontStyle: "italic", color: colors.muted },
}));
