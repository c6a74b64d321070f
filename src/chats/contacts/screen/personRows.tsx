/*
 * Draws a person in one of three roles: a contact, somebody the user has asked, or somebody asking
 * the user. The rows take nothing but a card and start their own actions, going to the chat, the
 * call or the prompts directly, so a list can swap one row component for another. Avatar and
 * handle line are shared between them.
 */
import { memo } from "react";
import { startOutgoingCall } from "../../../calls/oneToOne/startOutgoingCall";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";
import { useMainNavigation } from "../../../routes/routes";
import { GlyphButton } from "../../../uikit/buttons/GlyphButton";
import { Badge, CallActionButtons, IconClose, ListRow, UserAvatar } from "../../../uikit/UiKit";
import { openDirectChat } from "../../actions/directChats";
import { PERSON_AVATAR_SIZE } from "../PanelRow";
import { handleOf, type PersonCard } from "../personCards";
import { RowButton } from "../RowButton";
import { acceptInvite, askToDecline, askToWithdraw, showContactMenu } from "./contactPrompts";

/** No-break spaces: a single line would fold two plain ones into one. */
const NAME_GAP = "\u00a0\u00a0";

interface RowProps {
  card: PersonCard;
}

/**
 * A card without a handle still gets a second line, which says that the profile is not loaded.
 */
function handleLine(card: PersonCard): string {
  return handleOf(card) ?? t("contacts.profileNotLoaded");
}

/**
 * When the list renders again, a row with the same card object is skipped; this relies on the
 * cards being memoized upstream. A tap opens the chat, and a long press opens the menu for
 * removing and blocking.
 */
export const ContactRow = memo(function ContactRow({ card }: RowProps) {
  const navigation = useMainNavigation();
  return (
    <ListRow
      variant="flat"
      title={card.displayName}
      subtitle={handleLine(card)}
      left={<CardAvatar card={card} live />}
      right={<CallButtons card={card} />}
      onPress={() => openDirectChat(navigation, card.userId, card.displayName)}
      onLongPress={() => showContactMenu(card)}
    />
  );
});

/**
 * The row itself has no tap action. The request is withdrawn by a long press, and the avatar still
 * leads to the user's card.
 */
export function SentRow({ card }: RowProps) {
  return (
    <ListRow
      variant="flat"
      title={card.displayName}
      subtitle={handleLine(card)}
      left={<CardAvatar card={card} />}
      right={<Badge label={t("contacts.pendingBadge")} />}
      onLongPress={() => askToWithdraw(card)}
    />
  );
}

/**
 * Used both in the incoming tab and inside the pinned banner, so it sets no background and leaves
 * that to its container. Name and handle share one line with the name first, so a lack of width
 * cuts the handle before the name. Accepting acts at once, declining asks first.
 */
export function InviteRow({ card }: RowProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View testID={`invite-${card.userName ?? card.userId}`} style={styles.invite}>
      <CardAvatar card={card} />
      <Text numberOfLines={1} style={styles.handle}>
        <Text style={styles.name}>{card.displayName}</Text>
        {NAME_GAP}
        {handleLine(card)}
      </Text>
      <RowButton title={t("contacts.accept")} onPress={() => acceptInvite(card)} />
      <GlyphButton
        Icon={IconClose}
        color={colors.muted}
        size={20}
        label={t("contacts.rejectInviteFrom", { name: card.displayName })}
        onPress={() => askToDecline(card)}
      />
    </View>
  );
}

/** `live` adds the online dot and the mood. */
function CardAvatar({ card: { userId, displayName }, live = false }: RowProps & { live?: boolean }) {
  const navigation = useMainNavigation();
  return (
    <UserAvatar
      userId={userId}
      name={displayName}
      size={PERSON_AVATAR_SIZE}
      showOnline={live}
      showMood={live}
      onPress={() => navigation.navigate("UserCard", { userId })}
    />
  );
}

/**
 * The name shown in the row is also the one handed to the call, so a contact named in the phone
 * book is called under that name.
 */
function CallButtons({ card: { userId, displayName: name } }: RowProps) {
  return (
    <CallActionButtons
      audioLabel={t("contacts.callUser", { name })}
      videoLabel={t("contacts.videoCallUser", { name })}
      onAudio={() => startOutgoingCall(userId, name, false)}
      onVideo={() => startOutgoingCall(userId, name, true)}
    />
  );
}

/**
 * `handle` takes the width left between the avatar and the buttons, which keeps the buttons at the
 * edge for short names too.
 */
const useStyles = makeStyles(({ colors }) => ({
  invite: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
  },
  name: { color: colors.ink, fontSize: fontSize.md, fontWeight: fontWeight.semibold },
  handle: { flex: 1, color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.md },
}));
