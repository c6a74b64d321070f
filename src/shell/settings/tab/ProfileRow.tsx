/*
 * Shows the signed-in user at the top of the settings, with the avatar, the name and a way to the
 * profile. A press on the row and a press on the edit control lead to the same place. Where the
 * configuration turns moods on, a long press opens a sheet for switching them, whose add action
 * leads to the profile too.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { avatarSize, fontSize, themed, useTheme } from "../../../foundation/theme";
import { Pressable, Text } from "../../../foundation/trackedToolkit";
import { MoodSwitchSheet } from "../../../profile/moods/MoodSwitchSheet";
import { useMainNavigation } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { IconButton, IconPencil, ListRow, Panel, UserAvatar } from "../../../uikit/UiKit";

interface EditActionProps {
  onPress(): void;
}

/**
 * Chooses the component by theme, so both must take the same props.
 */
const EditAction = themed({ zuna: EditButton, console: EditLink }, "EditAction");

export function ProfileRow() {
  const { navigate } = useMainNavigation();
  const user = useAuthStore((state) => state.user);
  const hasMoods = useAppConfigStore(({ config }) => config.features.moodPhotos);
  const [isMoodSheetOpen, setMoodSheetOpen] = useState(false);
  // Stands after all the hooks, because their number may not change between renders when the user
  // signs in or out.
  if (!user) return null;

  const openProfile = () => navigate("Profile");
  return (
    <Panel>
      <ListRow
        variant="flat"
        title={user.displayName}
        subtitle={user.userName ? `@${user.userName}` : undefined}
        left={
          <UserAvatar
            userId={user.id}
            name={user.displayName}
            avatarId={user.avatarId}
            size={avatarSize.row}
            showMood
          />
        }
        right={<EditAction onPress={openProfile} />}
        onPress={openProfile}
        onLongPress={hasMoods ? () => setMoodSheetOpen(true) : undefined}
      />
      {hasMoods && (
        <MoodSwitchSheet
          visible={isMoodSheetOpen}
          onClose={() => setMoodSheetOpen(false)}
          onAdd={openProfile}
        />
      )}
    </Panel>
  );
}

function EditButton({ onPress }: EditActionProps) {
  const { colors } = useTheme();
  return (
    <IconButton
      round
      size={40}
      tone="brand"
      icon={<IconPencil color={colors.onAccent} size={20} />}
      accessibilityLabel={t("profile.edit")}
      onPress={onPress}
    />
  );
}

/**
 * The spoken label contains the bracketed text that is seen, and hitSlop widens the touch area of
 * this small text by 12 on each side.
 */
function EditLink({ onPress }: EditActionProps) {
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={`${t("profile.edit")} [${t("profile.editShort")}]`}
      hitSlop={12}
      onPress={onPress}
    >
      <Text style={{ color: colors.muted, fontSize: fontSize.sm }}>[{t("profile.editShort")}]</Text>
    </Pressable>
  );
}
