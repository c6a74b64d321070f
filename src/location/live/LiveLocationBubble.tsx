/*
 * Draws the chat bubble of a live location message. The message gives the conversation and a
 * session id, while the sharers and the current time come from `useLiveLocation`. As long as the
 * session of the message still has active shares, `Sharers` is mounted and shows faces, names and
 * the age of the last position. It also asks the store for a refresh, whose answer goes into the
 * store and not back to this code. A press opens the map of the conversation.
 */
import { useEffect } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { useAuthorName } from "../../chats/contacts/useAuthorName";
import { t } from "../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  KeepRound,
  makeStyles,
  radius,
  spacing,
  useTheme,
} from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import type { KindBubbleProps } from "../../rendering/bubbles/bubbleProps";
import { BubbleFooter } from "../../rendering/bubbles/parts/BubbleFooter";
import { NeutralCard } from "../../rendering/bubbles/parts/frames";
import { useMainNavigation } from "../../routes/routes";
import { useMyUserId } from "../../session/account/myUserId";
import { UserAvatar } from "../../uikit/UiKit";
import { EarthIcon } from "./EarthIcon";
import { useLiveLocationStore } from "./liveLocationStore";
import type { LiveSessionShare } from "./liveSession";
import { activeShares, liveUserIds } from "./rules";
import { useLiveLocation } from "./useLiveLocation";
import { liveNamesText, updatedAgoText } from "./wording";

/**
 * With five sharers the row holds three avatars and a "+2" pill. With exactly three there is no
 * pill.
 */
const MAX_FACES = 3;
const FACE_SIZE = 28;
/**
 * Applied as a negative left margin, and not to the first face, which would otherwise stick out of
 * the card.
 */
const OVERLAP = 8;

/** The message only names its session. What the card shows follows the session, until that has ended. */
export function LiveLocationBubble({ message, statusGlyph, chips, onLongPress }: KindBubbleProps) {
  const { conversationId, sentAt, live } = message;
  const { colors } = useTheme();
  const styles = useStyles();
  const navigation = useMainNavigation();
  const { session, isKnown, now } = useLiveLocation(conversationId);
  // A conversation may have moved on to another session. The ids are compared so that an old
  // bubble does not come alive again with the sharers of the new one.
  const active = session && session.sessionId === live?.sessionId ? activeShares(session.shares, now) : [];
  const isRunning = active.length > 0;
  // Until `isKnown` is true, an empty list proves nothing. The card then keeps the live title,
  // with a still icon and no sharers, and does not yet call the session ended.
  const hasEnded = isKnown && !isRunning;

  return (
    <NeutralCard
      testID="live-bubble"
      onPress={() => navigation.navigate("LiveLocationMap", { conversationId })}
      onLongPress={onLongPress}
      style={styles.card}
    >
      <View style={styles.head}>
        <EarthIcon pulse={isRunning} />
        <Text style={styles.title}>{t(hasEnded ? "geo.live.ended" : "chats.preview.live")}</Text>
      </View>
      {isRunning && <Sharers conversationId={conversationId} shares={active} now={now} />}
      <BubbleFooter meta={{ sentAt, statusGlyph, color: colors.muted }} reactions={chips} />
    </NeutralCard>
  );
}

/**
 * `shares` is not empty here, because the bubble mounts `Sharers` only while somebody is active.
 */
interface SharersProps {
  conversationId: string;
  shares: readonly LiveSessionShare[];
  now: number;
}

/**
 * Being a component of its own ties the refresh below to the mounting. It runs when a running
 * session first shows and when the conversation changes, and not at all for bubbles whose session
 * is over.
 */
function Sharers({ conversationId, shares, now }: SharersProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // The selector gives a plain string, so other changes to the conversation leave this component
  // alone. A conversation that is not loaded counts as having an empty title.
  const title = useChatStore((state) => state.conversations[conversationId]?.title ?? "");
  const nameOf = useAuthorName(conversationId, title);
  // These ids become React keys below, so a user must stand here once, even when sharing from two
  // devices.
  const userIds = liveUserIds(shares, useMyUserId());
  // Shares without a position yet drop out, because `flatMap` flattens the empty array away: times
  // of 1000, null and 3000 leave 1000 and 3000, and the summary tells the age of 3000.
  const updates = shares.flatMap(({ updatedAt }) => updatedAt ?? []);
  // The length is checked first because `Math.max` of nothing is minus infinity, which has no
  // sensible age.
  const freshness =
    updates.length > 0
      ? `${t("geo.live.updated")} ${updatedAgoText(Math.max(...updates), now)}`
      : t("geo.live.noData");

  // The points that were posted while the chat was closed did not come here.
  useEffect(() => void useLiveLocationStore.getState().refresh(conversationId), [conversationId]);

  return (
    <>
      <View style={styles.faces}>
        {userIds.slice(0, MAX_FACES).map((userId, index) => (
          <View key={userId} style={index > 0 && styles.overlapping}>
            <UserAvatar userId={userId} name={nameOf(userId)} size={FACE_SIZE} ringColor={colors.surface} />
          </View>
        ))}
        {userIds.length > MAX_FACES && (
          <KeepRound>
            <View style={[styles.more, styles.overlapping]}>
              <Text style={styles.moreCount}>{`+${userIds.length - MAX_FACES}`}</Text>
            </View>
          </KeepRound>
        )}
      </View>
      <Text numberOfLines={1} style={styles.summary}>
        {`${liveNamesText(userIds, nameOf)} · ${freshness}`}
      </Text>
    </>
  );
}

/**
 * The pill has a minimum width and not a fixed one, so that a longer count can widen it, while its
 * height stays that of the faces.
 */
const useStyles = makeStyles(({ colors }) => ({
  card: { gap: spacing.xs, paddingTop: spacing.sm, paddingBottom: spacing.xs, paddingHorizontal: spacing.md },
  head: { flexDirection: "row", alignItems: "center", gap: spacing.sm, minHeight: 32 },
  title: { flexShrink: 1, fontSize: fontSize.md, color: colors.ink },
  faces: { flexDirection: "row", alignItems: "center" },
  overlapping: { marginLeft: -OVERLAP },
  more: {
    minWidth: FACE_SIZE,
    height: FACE_SIZE,
    alignItems: "center",
    justifyContent: "center",
    paddingHorizontal: spacing.xs,
    borderRadius: radius.pill,
    backgroundColor: colors.surfaceMuted,
  },
  moreCount: { fontSize: fontSize.xs, fontWeight: fontWeight.semibold, color: colors.inkSecondary },
  summary: { fontSize: fontSize.xs, color: colors.inkSecondary },
}));
