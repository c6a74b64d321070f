import { spacing } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { UserAvatar } from "../../uikit/UiKit";
import { MessageActionsHint } from "./MessageActionsHint";
import { BUBBLE_AVATAR, BUBBLE_GUTTER, bubbleAvatarOwner, gapAbove, type RowProps } from "./row";

/** A bubble on its sender's side, with their avatar at the end of a run. */
export function BubbleRow(row: RowProps) {
  const { mine, firstOfRun, lastOfRun, bubble, failed, onMentionPress, onLongPress } = row;
  const owner = bubbleAvatarOwner(row);
  const hint = <MessageActionsHint onPress={onLongPress} />;
  // The slot stays when it is empty, so that the bubbles of a run line up.
  const avatarSlot = owner && (
    <View style={mine ? styles.avatarSlotMine : styles.avatarSlotTheirs}>
      {lastOfRun && (
        <UserAvatar
          userId={owner.id}
          name={owner.name}
          size={BUBBLE_AVATAR}
          onPress={onMentionPress && (() => onMentionPress(owner.id))}
        />
      )}
    </View>
  );

  return (
    <View style={[styles.row, mine ? styles.rowMine : styles.rowTheirs, { marginTop: gapAbove(firstOfRun) }]}>
      {mine ? !failed && hint : avatarSlot}
      {bubble}
      {mine ? avatarSlot : hint}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "flex-end" },
  rowMine: { justifyContent: "flex-end" },
  rowTheirs: { justifyContent: "flex-start" },
  avatarSlotMine: { width: BUBBLE_GUTTER, paddingLeft: spacing.sm },
  avatarSlotTheirs: { width: BUBBLE_GUTTER, paddingRight: spacing.sm },
});
