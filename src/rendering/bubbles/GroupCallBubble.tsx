/*
 * Draws the card of a group call and keeps it in step with the call. The message's call id picks a
 * summary from the group call store, bubbleView turns that into a state, and the state decides
 * what stands under the title: faces and a join action, or the length and head count. Until the
 * call has ended, an effect asks the store for the summary, and the card redraws when the store
 * changes. Whether the viewer is in the call comes from the separate call store.
 */
import { useEffect } from "react";
import { joinGroupCall } from "../../calls/group/groupCallActions";
import { useGroupCallStore } from "../../calls/group/groupCallStore";
import { ParticipantFaces } from "../../calls/group/ParticipantFaces";
import { bubbleView } from "../../calls/group/rules";
import { useCallStore } from "../../calls/state/callStore";
import { useChatStore } from "../../chatdata/chatData";
import { useAuthorName } from "../../chats/contacts/useAuthorName";
import { formatCallDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { TextAction } from "../../uikit/buttons/TextAction";
import { IconCall } from "../../uikit/UiKit";
import type { KindBubbleProps } from "./bubbleProps";
import { BubbleFooter } from "./parts/BubbleFooter";
import { NeutralCard } from "./parts/frames";

/** The message only names its call. What the card shows follows the call, until that has ended. */
export function GroupCallBubble({ message, statusGlyph, chips, onLongPress }: KindBubbleProps) {
  const { conversationId, sentAt } = message;
  const callId = message.groupCall?.callId;
  const { colors } = useTheme();
  const styles = useStyles();
  // The id is whatever the sender put in the message. The own-property check keeps a name such as
  // "constructor" from reaching what objects inherit; such an id, like a missing one, gives
  // undefined, for which bubbleView has a state too.
  const view = bubbleView(
    useGroupCallStore(({ summaries }) =>
      callId && Object.hasOwn(summaries, callId) ? summaries[callId] : undefined,
    ),
  );

  // Asks on mount and again whenever the state, call or conversation changes. An ended call needs
  // no further question. The answer is not awaited here, since it arrives through the store
  // subscription above.
  useEffect(() => {
    if (callId && view.state !== "ended")
      void useGroupCallStore.getState().ensureSummary(callId, conversationId);
  }, [callId, view.state, conversationId]);

  return (
    <NeutralCard onLongPress={onLongPress} style={styles.card}>
      <View style={styles.row}>
        <IconCall size={20} color={colors.brand} filled={view.state === "live"} />
        <Text style={styles.title}>{t(`groupCall.bubble.${view.state}`)}</Text>
      </View>
      {view.state === "ended" && (
        <Text style={styles.summary}>
          {t("groupCall.bubble.summary", {
            duration: formatCallDuration(view.durationSec),
            count: view.participantsCount,
          })}
        </Text>
      )}
      {view.state === "live" && callId && (
        <Participants callId={callId} conversationId={conversationId} userIds={view.userIds} />
      )}
      <BubbleFooter meta={{ sentAt, statusGlyph, color: colors.muted }} reactions={chips} />
    </NeutralCard>
  );
}

interface ParticipantsProps {
  callId: string;
  conversationId: string;
  userIds: readonly string[];
}

/**
 * Mounted for a live call alone, so other cards do not subscribe to the conversation's title or
 * the active call.
 */
function Participants({ callId, conversationId, userIds }: ParticipantsProps) {
  const styles = useStyles();
  // Falls back to an empty title when the conversation is not in the store. The title serves the
  // author names and also becomes the name of the joined call.
  const title = useChatStore((state) => state.conversations[conversationId]?.title ?? "");
  const nameOf = useAuthorName(conversationId, title);
  // Compares ids, so a viewer who is in some other call still gets the join action.
  const isInCall = useCallStore((state) => state.activeCall?.id === callId);
  const join = () => joinGroupCall(callId, { conversationId, name: title });
  return (
    <View style={[styles.row, styles.spread]}>
      <ParticipantFaces userIds={userIds} nameOf={nameOf} />
      {!isInCall && <TextAction label={t("groupCall.join")} onPress={join} />}
    </View>
  );
}

/**
 * `row` lays out both the title line and the participants; `spread` is added to the latter to push
 * the faces and the action to opposite ends. `flexShrink` lets a long title give way beside the
 * icon.
 */
const useStyles = makeStyles(({ colors }) => ({
  card: { gap: spacing.xs, paddingTop: spacing.md, paddingBottom: spacing.xs, paddingHorizontal: spacing.md },
  row: { flexDirection: "row", alignItems: "center", gap: spacing.sm },
  spread: { justifyContent: "space-between", marginTop: spacing.xs },
  title: { flexShrink: 1, fontSize: fontSize.md, color: colors.ink },
  summary: { fontSize: fontSize.sm, color: colors.inkSecondary },
}));
