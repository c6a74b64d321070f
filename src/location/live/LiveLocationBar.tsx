/*
 * Draws one row that tells about the shared positions, opens them at a press, and offers at most
 * one further action. `barText` decides everything from the shares, the user and device, the names
 * and the time; the component only turns its answer into no bar, a join button, a cross for
 * stopping, or the text alone. It has no timer, so the text is as fresh as the `now` of the last
 * render.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { TextAction } from "../../uikit/buttons/TextAction";
import { EarthIcon } from "./EarthIcon";
import type { LiveSession } from "./liveSession";
import { barText } from "./wording";

interface LiveLocationBarProps {
  session: LiveSession;
  myUserId: string;
  myDeviceId: string | null;
  now: number;
  nameOf(userId: string): string;
  onOpen(): void;
  onJoin(): void;
  onStop(): void;
}

/** Stands above the messages for as long as anybody shares a position in the conversation. */
export function LiveLocationBar({ session, myUserId, myDeviceId, now, nameOf, ...on }: LiveLocationBarProps) {
  // This hook has to stay above the early return: React needs the same hooks in each render, also
  // in those where the bar is hidden.
  const styles = useStyles();
  const { text, action } = barText(session.shares, { userId: myUserId, deviceId: myDeviceId }, nameOf, now);
  if (action === "hidden") return null;
  return (
    <View testID="liveLocationBar" style={styles.bar}>
      <Pressable accessibilityRole="button" onPress={() => on.onOpen()} style={styles.opener}>
        <EarthIcon size={18} pulse />
        <Text numberOfLines={1} style={styles.text}>
          {text}
        </Text>
      </Pressable>
      {action === "join" && <TextAction label={t("geo.live.joinShort")} onPress={on.onJoin} />}
      {action === "stop" && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t("geo.live.stop")}
          hitSlop={12}
          onPress={() => on.onStop()}
        >
          <Text style={styles.cross}>✕</Text>
        </Pressable>
      )}
    </View>
  );
}

/**
 * The opener takes all the free width, which keeps the action at the right edge, and a long text
 * is cut to one line within it. The cross is at least 20 points wide, and its `hitSlop` of 12 on
 * both sides widens the touch area to 44, the same as the opener's least height.
 */
const useStyles = makeStyles(({ colors }) => ({
  bar: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingRight: spacing.lg,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  opener: {
    flex: 1,
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.sm,
    minHeight: 44,
    paddingLeft: spacing.md,
  },
  text: { flex: 1, fontSize: fontSize.sm, color: colors.ink },
  cross: { minWidth: 20, textAlign: "center", fontSize: fontSize.md, color: colors.inkSecondary },
}));
