/*
 * Draws one sharer of a live location in two forms: an avatar with a caption for the map, and a
 * pressable row for a list. Both take the current time from the caller instead of reading a clock,
 * so the ages, the staleness and the minutes left move on only when they are rendered with a later
 * `now`. Nothing is kept here between renders.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { Pressable, Text, View } from "../../foundation/trackedToolkit";
import { UserAvatar } from "../../uikit/UiKit";
import { distanceMeters, formatDistance, type GeoPoint } from "../geoPoint";
import type { LiveSessionShare } from "../live/liveSession";
import { isStale } from "../live/rules";
import { minutesLeft, updatedAgoText } from "../live/wording";

interface SharerProps {
  share: LiveSessionShare;
  name: string;
  now: number;
}

/**
 * Returns a fragment, so the avatar and its label are laid out by whatever container the caller
 * puts them in.
 */
export function SharerMarker({ share, name, now }: SharerProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // A stale share stays on the map; only its ring and its text change colour.
  const stale = isStale(share, now);
  return (
    <>
      <UserAvatar
        userId={share.userId}
        name={name}
        size={40}
        ringColor={stale ? colors.muted : colors.surface}
      />
      <Text numberOfLines={1} style={[styles.label, { color: stale ? colors.inkSecondary : colors.ink }]}>
        {`${name} · ${updatedAgoText(share.updatedAt, now)}`}
      </Text>
    </>
  );
}

interface SharerRowProps extends SharerProps {
  /**
   * Null and undefined are treated alike: the row then shows no distance.
   */
  own: GeoPoint | null | undefined;
  /** The share is this very device's. */
  isMine: boolean;
  onShow(point: GeoPoint): void;
}

/**
 * The own share is settled first, by its remaining minutes. For another sharer a distance needs
 * both ends, so without an own position or a snapshot only the age of the last update is left.
 */
function detailOf({ share, now, own, isMine }: SharerRowProps): string {
  if (isMine) return t("geo.live.left", { n: minutesLeft(share, now) });
  const freshness = updatedAgoText(share.updatedAt, now);
  return own && share.snapshot
    ? `${formatDistance(distanceMeters(own, share.snapshot))} · ${freshness}`
    : freshness;
}

/**
 * A share without a snapshot has no point to show, so pressing its row does nothing and onShow is
 * not called.
 */
export function SharerRow(props: SharerRowProps) {
  const { share, name, onShow } = props;
  const styles = useStyles();
  return (
    <Pressable
      testID="sharer"
      accessibilityRole="button"
      onPress={() => share.snapshot && onShow(share.snapshot)}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <UserAvatar userId={share.userId} name={name} size={36} />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        <Text numberOfLines={1} style={styles.detail}>
          {detailOf(props)}
        </Text>
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  label: {
    // Any wider, and the screen's edge would cut it: the map is fitted with 60 points beside the outermost markers.
    maxWidth: 120,
    marginTop: 2,
    paddingVertical: 2,
    paddingHorizontal: spacing.sm,
    borderRadius: radius.sm,
    backgroundColor: colors.surface,
    fontSize: fontSize.xs,
    lineHeight: lineHeight.xs,
  },
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.lg,
  },
  pressed: { opacity: 0.6 },
  texts: { flex: 1 },
  name: { fontSize: fontSize.md, lineHeight: lineHeight.md, color: colors.ink },
  detail: { fontSize: fontSize.sm, lineHeight: lineHeight.sm, color: colors.inkSecondary },
}));
