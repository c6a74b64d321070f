/*
 * Shows one past call as a list row and lets the user call back from it. The entry supplies the
 * peer, direction, outcome and start time, while the name and the current time come from the
 * parent, so the row holds no state of its own. The rules in callRowRules turn the entry into a
 * subtitle and a tone. A press on the row opens the peer's card, and the round button places a new
 * call.
 */
import { formatWhen } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { avatarSize, fontSize, lineHeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { useMainNavigation } from "../../routes/routes";
import {
  IconArrowDownLeft,
  IconArrowUpRight,
  IconButton,
  IconCall,
  IconVideo,
  ListRow,
  UserAvatar,
} from "../../uikit/UiKit";
import { startOutgoingCall } from "../oneToOne/startOutgoingCall";
import type { CallHistoryEntry } from "../state/historyEntries";
import { callArrowTone, callSubtitle } from "./callRowRules";

/**
 * Maps a tone from callArrowTone to a key of the theme colours. A new tone needs a key here, or
 * the lookup in the subtitle icon no longer type-checks.
 */
const TONE_COLORS = { outgoing: "cta", incoming: "brand", missed: "danger" } as const;

export function CallRow({ entry, name, now }: { entry: CallHistoryEntry; name: string; now: number }) {
  // An entry without the mark is from the time when every call was a video call.
  const { peerUserId, video = true } = entry;
  const navigation = useMainNavigation();
  const { colors } = useTheme();
  const styles = useStyles();
  // The tone sets the colours and the direction sets the arrow's shape. A missed incoming call
  // therefore keeps the arrow that points down, but in the danger colour and with a title to
  // match.
  const tone = callArrowTone(entry);
  const Arrow = entry.direction === "outgoing" ? IconArrowUpRight : IconArrowDownLeft;
  const CallBack = video ? IconVideo : IconCall;

  return (
    <ListRow
      variant="flat"
      left={<UserAvatar userId={peerUserId} name={name} size={avatarSize.row} />}
      title={name}
      titleColor={tone === "missed" ? colors.danger : undefined}
      subtitle={callSubtitle(entry)}
      subtitleIcon={<Arrow size={14} color={colors[TONE_COLORS[tone]]} />}
      right={
        <View style={styles.right}>
          {/* The day and the time get lines of their own, as many as they need. */}
          <Text style={styles.time}>{formatWhen(entry.startedAt, now).replaceAll(", ", ",\n")}</Text>
          <IconButton
            round
            tone="soft"
            size={36}
            icon={<CallBack size={18} color={colors.brand} />}
            accessibilityLabel={t(video ? "call.videoCall" : "call.audioCall")}
            onPress={() => startOutgoingCall(peerUserId, name, video)}
          />
        </View>
      }
      onPress={() => navigation.navigate("UserCard", { userId: peerUserId })}
    />
  );
}

/**
 * The cap on the width of the time keeps a long date from squeezing the name beside it.
 */
const useStyles = makeStyles(({ colors }) => ({
  right: { flexDirection: "row", alignItems: "center", gap: spacing.sm },
  time: {
    maxWidth: 112,
    color: colors.muted,
    fontSize: fontSize.xs,
    lineHeight: lineHeight.xs,
    textAlign: "right",
  },
}));
