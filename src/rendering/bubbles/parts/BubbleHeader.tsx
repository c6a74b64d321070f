/*
 * Stacks the optional lines before a message's content: sender, forward label, reply quote. Each
 * depends on its own prop, and without any of them the fragment draws nothing and takes no space.
 */
import { fontSize, fontWeight, useTheme } from "../../../foundation/theme";
import { StyleSheet, Text } from "../../../foundation/trackedToolkit";
import type { Person } from "../../chrome/row";
import { peerColor } from "../../chrome/tone";
import { ForwardLabel, type ForwardPreview } from "./ForwardLabel";
import { type ReplyPreview, ReplyQuote } from "./ReplyQuote";

interface BubbleHeaderProps {
  sender?: Person;
  forward?: ForwardPreview;
  reply?: ReplyPreview;
  /** Stands inside an own bubble. */
  mine?: boolean;
  /**
   * Goes to the forward label, where it opens the first author. The sender's name here does not
   * react to a press.
   */
  onMentionPress?(userId: string): void;
  /**
   * Handed on because the label and the quote can be pressables themselves, and the inner one
   * takes the touch from the bubble around it.
   */
  onLongPress?(): void;
}

/** What comes before a message's content: who sent it, who first wrote it, what it answers. */
export function BubbleHeader(props: BubbleHeaderProps) {
  const { sender, forward, reply, mine, onMentionPress, onLongPress } = props;
  const { colors } = useTheme();
  return (
    <>
      {sender && (
        <Text numberOfLines={1} style={[styles.name, { color: peerColor(colors, sender.id) }]}>
          {sender.name}
        </Text>
      )}
      {forward && (
        <ForwardLabel {...forward} mine={mine} onPressAuthor={onMentionPress} onLongPress={onLongPress} />
      )}
      {reply && <ReplyQuote {...reply} mine={mine} onLongPress={onLongPress} />}
    </>
  );
}

const styles = StyleSheet.create({
  name: { marginBottom: 2, fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
});
