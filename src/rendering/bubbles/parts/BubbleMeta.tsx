/*
 * Builds the small line that closes a bubble, from the facts it is given and the message's status.
 * A status is drawn either as a glyph inside the text or as ticks beside it. The TimeInRow context
 * lets a row take over time and status: the bubbles below the provider then leave both out, and
 * the line vanishes if nothing else remains.
 */
import { createContext, useContext } from "react";
import { type StatusGlyph, statusLabel } from "../../../chatdata/thread/statusGlyph";
import { formatBytes } from "../../../foundation/format/bytes";
import { formatCallTime } from "../../../foundation/format/dates";
import { formatMediaLength } from "../../../foundation/format/durations";
import { fontSize, spacing, useTheme } from "../../../foundation/theme";
import { StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { IconTicks } from "../../../uikit/UiKit";

/** The footer's distance from the edges of a bubble whose media reaches them. */
export const MEDIA_INSET = spacing.md - 2;
const TICKS_SIZE = 11;

/**
 * The default is false, so a bubble without a provider shows its own time.
 */
const TimeInRow = createContext(false);

/** True around a bubble whose row shows the time and the ticks for it. */
export const TimeInRowProvider = TimeInRow.Provider;

export function useTimeInRow(): boolean {
  return useContext(TimeInRow);
}

export interface BubbleMetaProps {
  sentAt: number;
  statusGlyph?: StatusGlyph;
  color: string;
  sizeBytes?: number;
  durationMs?: number;
  prefix?: string;
  padded?: boolean;
  /** Stands on an own bubble or a photo. */
  onAccent?: boolean;
  alignStart?: boolean;
  quiet?: boolean;
}

/** A bubble's last line: length, size, time and how far an own message has come. */
export function BubbleMeta(meta: BubbleMetaProps) {
  const { sentAt, color, sizeBytes, durationMs, prefix = "", padded, onAccent, alignStart, quiet } = meta;
  const timeInRow = useTimeInRow();
  const status = timeInRow ? undefined : meta.statusGlyph;
  // Only undefined leaves out a length or a size, so a value of 0 is still formatted. The false
  // entries are filtered out before the join, which keeps stray separators away.
  const facts = [
    durationMs !== undefined && formatMediaLength(durationMs),
    sizeBytes !== undefined && formatBytes(sizeBytes),
    !timeInRow && formatCallTime(sentAt),
  ].filter(Boolean);
  // The prefix is no part of the join and gets no dot after it, so it must bring its own space, as
  // editedMark does.
  const text = prefix + facts.join(" · ");
  const glyph = status && !status.ticks && (
    <Text accessibilityRole="image" accessibilityLabel={statusLabel(status)}>
      {status.glyph}
    </Text>
  );
  // Ticks need no test here: a status survives only where the time is formatted too. With the time
  // in the row, a plain text message ends here, while an edited one still shows its prefix.
  if (!text && !glyph) return null;

  return (
    <View style={[styles.line, alignStart ? styles.atStart : styles.atEnd, padded && styles.padded]}>
      <Text style={[styles.text, quiet && styles.quiet, { color }]}>
        {text}
        {glyph}
      </Text>
      {status?.ticks && <Ticks status={status} accentColor={onAccent ? color : undefined} />}
    </View>
  );
}

/**
 * Read ticks have their own colour everywhere. Unread ones take the line's colour on an accent and
 * the muted colour elsewhere; on an accent they are also dimmed to 0.75, the opacity of the text
 * beside them.
 */
function Ticks({ status, accentColor }: { status: StatusGlyph; accentColor?: string }) {
  const { colors } = useTheme();
  const color = status.read ? colors.readTick : (accentColor ?? colors.muted);
  const stage = status.ticks === 2 ? "delivered" : "sent";
  return (
    <View
      testID={`ticks-${status.read ? "read" : stage}`}
      accessibilityRole="image"
      accessibilityLabel={statusLabel(status)}
      style={!!accentColor && !status.read && styles.faint}
    >
      <IconTicks size={TICKS_SIZE} color={color} double={status.ticks === 2} />
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: "row", alignItems: "center", gap: 3 },
  atEnd: { alignSelf: "flex-end", marginTop: 2 },
  atStart: { alignSelf: "flex-start" },
  padded: { paddingHorizontal: MEDIA_INSET },
  text: { fontSize: fontSize.xs, opacity: 0.75 },
  quiet: { opacity: 0.5 },
  faint: { opacity: 0.75 },
});
