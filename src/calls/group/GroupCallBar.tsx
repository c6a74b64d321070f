import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { TextAction } from "../../uikit/buttons/TextAction";
import { IconCall } from "../../uikit/UiKit";
import type { GroupCallLive } from "./groupCallSnapshot";
import { ParticipantFaces } from "./ParticipantFaces";

interface GroupCallBarProps {
  call: GroupCallLive;
  inThisCall: boolean;
  nameOf(userId: string): string;
  onJoin(): void;
}

/** Stands above a group's messages for as long as a call runs there. */
export function GroupCallBar({ call: { participants }, inThisCall, nameOf, onJoin }: GroupCallBarProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View testID="groupCallBar" style={styles.bar}>
      <IconCall filled size={18} color={colors.brand} />
      <ParticipantFaces userIds={participants} nameOf={nameOf} />
      <Text numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7} style={styles.text}>
        {t("groupCall.bar", { count: participants.length })}
      </Text>
      {!inThisCall && <TextAction label={t("groupCall.join")} onPress={onJoin} />}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  bar: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.sm,
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.lg,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  text: { flex: 1, fontSize: fontSize.sm, color: colors.ink },
}));
