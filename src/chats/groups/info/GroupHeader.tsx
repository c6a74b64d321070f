/*
 * Shows the group's picture, name and member count at the top of its card, and lets those who may
 * manage it change the picture. The picture and the link below it open the same sheet, through one
 * shared flag. The picked image is not uploaded here: its uri goes to the AvatarEdit screen
 * together with the group's id.
 */
import { useState } from "react";
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing } from "../../../foundation/theme";
import { Pressable, Text, View } from "../../../foundation/trackedToolkit";
import { AvatarSourceSheet } from "../../../profile/avatar/AvatarSourceSheet";
import { useMainNavigation } from "../../../routes/routes";
import { Avatar } from "../../../uikit/UiKit";

const AVATAR_SIZE = 96;

interface GroupHeaderProps {
  group: ConversationMeta;
  /**
   * The title already resolved by the caller; it is shown and also handed to the avatar.
   */
  name: string;
  /**
   * When false, the picture cannot be pressed, and neither the link nor the sheet is rendered.
   * Losing the right while the sheet is open therefore takes the sheet away too.
   */
  canManage: boolean;
}

export function GroupHeader({ group, name, canManage }: GroupHeaderProps) {
  const styles = useStyles();
  const navigation = useMainNavigation();
  const [isChoosingPhoto, setChoosingPhoto] = useState(false);
  // The picture is left out of the tab order and has no button role, so the link has to keep
  // calling this same function, or keyboard users lose the way to the sheet.
  const choosePhoto = () => setChoosingPhoto(true);

  return (
    <View style={styles.header}>
      {/* Keyboards and screen readers have the link below. */}
      <Pressable tabIndex={-1} disabled={!canManage} onPress={choosePhoto}>
        <Avatar name={name} userId={group.id} avatarId={group.avatarId} size={AVATAR_SIZE} />
      </Pressable>
      <Text accessibilityRole="header" numberOfLines={2} style={styles.name}>
        {name}
      </Text>
      <Text style={styles.count}>{t("chats.participantsCount", { count: group.members?.length ?? 0 })}</Text>
      {canManage && (
        <>
          <Pressable accessibilityRole="button" hitSlop={0} onPress={choosePhoto}>
            <Text style={styles.link}>{t("chats.changeAvatar")}</Text>
          </Pressable>
          <AvatarSourceSheet
            visible={isChoosingPhoto}
            title={t("chats.changeAvatar")}
            onClose={() => setChoosingPhoto(false)}
            onPicked={(uri) => navigation.navigate("AvatarEdit", { uri, conversationId: group.id })}
          />
        </>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  header: {
    alignItems: "center",
    gap: spacing.xs,
    paddingHorizontal: spacing.xl,
    paddingVertical: spacing.md,
  },
  name: {
    maxWidth: "100%",
    marginTop: spacing.sm,
    color: colors.ink,
    fontSize: fontSize.lg,
    lineHeight: lineHeight.lg,
    fontWeight: fontWeight.bold,
    textAlign: "center",
  },
  count: { color: colors.muted, fontSize: fontSize.sm },
  link: {
    marginTop: spacing.xs,
    color: colors.brand,
    fontSize: fontSize.sm,
    fontWeight: fontWeight.semibold,
  },
}));
