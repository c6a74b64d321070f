// This folder draws messages: the list, the row around each message, the bubble of each kind and rich text.

import { useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, useVariant } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { MESSAGE_LOOKS, type UnderBubble } from "../chrome/looks";
import { BUBBLE_GUTTER, gapAbove } from "../chrome/row";
import type { ChipPlacement } from "../reactions/chipLook";
import { ReactionChips } from "../reactions/ReactionChips";
import { type BubbleKind, bubbleKindOf, contentKindOf, isBubbleless } from "./bubbleKind";
import type { KindBubbleProps, MessageBubbleProps } from "./bubbleProps";
import { KIND_BUBBLES } from "./kindBubbles";
import { BubbleHeader } from "./parts/BubbleHeader";
import { TimeInRowProvider } from "./parts/BubbleMeta";
import { FAILED_TRAY_MIN_WIDTH, MessageFailedActions } from "./parts/MessageFailedActions";

/** One message or album as the reader sees it: the bubble of its kind, in the row of the current look. */
export function MessageBubble({ firstOfRun = true, lastOfRun = true, ...given }: MessageBubbleProps) {
  // The defaults are written back into the props so that the row, the column and the tray all see
  // the same values. A message given without its place in a run counts as a run of its own.
  const props = { ...given, firstOfRun, lastOfRun };
  const { message, mine, sender, onRetrySend, onCancelSend } = props;
  const styles = useStyles();
  const { Row, senderAtBubble, framed, underBubble } = useVariant(MESSAGE_LOOKS);
  // Stays 0 until the column reports its layout, which it does only while there is a tray to fit
  // to it.
  const [bubbleWidth, setBubbleWidth] = useState(0);

  const content = contentKindOf(message);
  // The content kind follows from the message alone, the bubble kind also from the props. Both are
  // needed: the first decides where the chips go, the second which component draws.
  const kind = bubbleKindOf(content, props);
  const failed = message.status === "failed";
  // The tray needs both handlers as well as an own, failed message that is not deleted. This
  // condition also lets the compiler treat the handlers as defined where the tray calls them.
  const hasTray = mine && failed && !message.deleted && !!onRetrySend && !!onCancelSend;
  // Content without a bubble has nowhere to hold chips, so they go under the row. Exactly one of
  // the two places is used, and the chips below give way to the tray.
  const chipsBelow = isBubbleless(content);
  // A neutral bubble looks the same from either side, so an own message in one takes the placement
  // for others' messages.
  const chipsPlacement = mine && !KIND_BUBBLES[kind].neutral ? "bubbleMine" : "bubbleTheirs";

  const bubble = (
    <BubbleColumn
      kind={kind}
      bubble={{ ...props, chips: chipsBelow ? undefined : chipsOf(props, chipsPlacement) }}
      onWidth={hasTray ? setBubbleWidth : undefined}
    />
  );

  // The warning, the row, the tray and the chips are siblings from top to bottom. A failed message
  // loses its status glyph even when it has no tray, while the row's `failed` flag follows the
  // tray.
  return (
    <>
      {!mine && message.suspicious && !message.deleted && (
        <Text
          style={[
            styles.warning,
            { marginTop: gapAbove(firstOfRun) },
            senderAtBubble && sender && styles.pastAvatar,
          ]}
        >
          {`⚠ ${t("bubble.suspicious")}`}
        </Text>
      )}
      <Row {...props} statusGlyph={failed ? undefined : props.statusGlyph} bubble={bubble} failed={hasTray} />
      {hasTray && (
        <MessageFailedActions
          {...underBubble(props)}
          tucked={framed}
          width={bubbleWidth}
          onRetry={() => onRetrySend(message)}
          onCancel={() => onCancelSend(message)}
        />
      )}
      {chipsBelow && !hasTray && chipsOf(props, "standalone", underBubble(props))}
    </>
  );
}

interface BubbleColumnProps {
  kind: BubbleKind;
  bubble: KindBubbleProps;
  /**
   * Left out when nobody needs the width; the column then sets no layout callback.
   */
  onWidth?(width: number): void;
}

/** The bubble with whatever stands above it, held to its share of the row. */
function BubbleColumn({ kind, bubble, onWidth }: BubbleColumnProps) {
  const styles = useStyles();
  const look = useVariant(MESSAGE_LOOKS);
  // The header place settles who draws the header: "inside" hands it to the bubble, "none" leaves
  // it out, and other places put it above the bubble.
  const { Bubble, header: headerPlace, width } = KIND_BUBBLES[kind];
  const inside = headerPlace === "inside";
  // A header that is neither inside nor above shows no forward or reply, just the sender, and that
  // only at the first message of a run in a look that names senders at the bubble.
  const showsOrigin = inside || headerPlace === "above";
  const header = headerPlace !== "none" && (
    <BubbleHeader
      sender={look.senderAtBubble && bubble.firstOfRun ? bubble.sender : undefined}
      forward={showsOrigin ? bubble.forwardPreview : undefined}
      reply={showsOrigin ? bubble.replyPreview : undefined}
      mine={inside && bubble.mine}
      onMentionPress={bubble.onMentionPress}
      onLongPress={bubble.onLongPress}
    />
  );
  const fillsColumn = inside || headerPlace === "none";
  // Where the look has no frames, a bubble with its header inside may use the full width even if
  // its kind is capped.
  const capped = width === "capped" && (look.framed || !inside);

  // The key differs with and without a tray, so gaining or losing one mounts the column and the
  // bubble anew, and local state within them starts over. The provider's value is the look's
  // `timeInFooter` turned round.
  return (
    <TimeInRowProvider value={!look.timeInFooter}>
      <View
        // A view starts to report its layout only when it mounts with the callback.
        key={onWidth ? "measured" : "plain"}
        onLayout={onWidth && (({ nativeEvent }) => onWidth(nativeEvent.layout.width))}
        style={[
          styles.column,
          capped && styles.capped,
          fillsColumn
            ? styles.filled
            : { alignItems: bubble.mine && look.framed ? "flex-end" : "flex-start" },
          onWidth && styles.coversTray,
        ]}
      >
        {!inside && header}
        <Bubble {...bubble} header={inside && header} />
      </View>
    </TimeInRowProvider>
  );
}

/**
 * Returns undefined, not an empty element, when there are no reactions or the message is deleted,
 * so a bubble can pass the result on as its chips. `alignment` is given just for chips that stand
 * under the row.
 */
function chipsOf(props: MessageBubbleProps, placement: ChipPlacement, alignment?: UnderBubble) {
  const { message, reactions } = props;
  if (!reactions?.length || message.deleted) return undefined;
  return (
    <ReactionChips
      chips={reactions}
      placement={placement}
      {...alignment}
      collapse
      nameOf={props.reactorName}
      onPress={props.onReactionPress}
      onLongPress={props.onReactionLongPress}
      onMore={props.onReactionMore}
    />
  );
}

/**
 * The order in the column's style list matters, as later entries win: `capped` must follow
 * `column` to bring 100% down to 80%, and `coversTray` must follow `filled` so that the tray's
 * minimum width replaces the 20%.
 */
const useStyles = makeStyles(({ colors }) => ({
  column: { flexShrink: 1, maxWidth: "100%" },
  capped: { maxWidth: "80%" },
  filled: { minWidth: "20%" },
  coversTray: { minWidth: FAILED_TRAY_MIN_WIDTH },
  warning: { fontSize: fontSize.xs, fontWeight: fontWeight.semibold, color: colors.danger },
  pastAvatar: { marginLeft: BUBBLE_GUTTER },
}));
