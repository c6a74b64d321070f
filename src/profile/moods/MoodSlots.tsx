/*
 * Draws the moods as a horizontal strip of round slots, followed by a busy slot or an add button.
 * Taps go through `useSlotTaps`, which opens the menu through `onMenu` or names the slot whose
 * clip is to play. That slot swaps its still picture for the player until the player reports its
 * end through `endPreview`. The strip holds no moods of its own: the photos, the active one and
 * the limit all come from the parent.
 */
import { moodHoursLeft } from "../../chatdata/directory/mood";
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Pressable, ScrollView, Text, View } from "../../foundation/trackedToolkit";
import { moodKindOf, useMoodColor } from "../../uikit/moods/kinds";
import { MoodHeroMedia } from "../../uikit/moods/MoodHeroMedia";
import { useMoodClock } from "../../uikit/moods/useMoodClock";
import { Avatar, IconPlay, IconPlus, ProgressRing } from "../../uikit/UiKit";
import type { MoodPhoto } from "../../wire/moods";
import { useSlotTaps } from "./useSlotTaps";

interface MoodSlotsProps {
  userId: string;
  photos: readonly MoodPhoto[];
  activeMoodId: string | null;
  activeUntil?: string | null;
  maxSlots: number;
  uploading: boolean;
  onAdd(): void;
  onMenu(moodId: string): void;
}

const SLOT_SIZE = 64;
/**
 * The ring is drawn inside the slot: at its widest it leaves 64 - 2 * 3 = 58, so the picture still
 * fits and keeps its size when the slot is selected.
 */
const PICTURE_SIZE = 56;
const BADGE_SIZE = 18;

/**
 * A kind this app does not know, such as one from a newer version, gets the general mood title
 * instead of breaking the strip.
 */
export const moodLabelOf = ({ kind }: MoodPhoto) => t(moodKindOf(kind)?.labelKey ?? "mood.title");

export function MoodSlots(props: MoodSlotsProps) {
  const { userId, photos, activeMoodId, activeUntil, maxSlots, uploading, onAdd, onMenu } = props;
  const { colors } = useTheme();
  const styles = useStyles();
  const { preview, tap, openMenu, endPreview } = useSlotTaps(onMenu);
  const now = useMoodClock(Boolean(activeUntil));
  // Worked out once for the strip and handed to every slot, though only the selected one shows it.
  // Undefined means that no end is set, while 0 is a real value and is shown.
  const hoursLeft = activeUntil ? moodHoursLeft(activeUntil, now) : undefined;

  // The busy slot takes the place of the add button, so a second upload can't be started from here
  // meanwhile. With the limit reached, say 3 photos of 3, there is neither button nor gap.
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.strip}
      contentContainerStyle={styles.row}
    >
      {photos.map((photo) => (
        <Slot
          key={photo.id}
          userId={userId}
          photo={photo}
          selected={photo.id === activeMoodId}
          hoursLeft={hoursLeft}
          previewRun={preview?.id === photo.id ? preview.run : undefined}
          onPress={() => tap(photo)}
          onLongPress={() => openMenu(photo)}
          onPreviewEnd={endPreview}
        />
      ))}
      {uploading && (
        <View style={styles.slot}>
          <ProgressRing testID="mood-uploading" size={PICTURE_SIZE} />
        </View>
      )}
      {!uploading && photos.length < maxSlots && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t("mood.add")}
          onPress={onAdd}
          style={[styles.slot, styles.add]}
        >
          <IconPlus color={colors.brand} size={22} />
        </Pressable>
      )}
    </ScrollView>
  );
}

interface SlotProps {
  userId: string;
  photo: MoodPhoto;
  selected: boolean;
  hoursLeft?: number;
  /** Set while the clip plays. Another number starts it again. */
  previewRun?: number;
  onPress(): void;
  onLongPress(): void;
  onPreviewEnd(): void;
}

/**
 * What is left in `presses` is the tap and the long press, spread onto the pressable as they are.
 */
function Slot({ userId, photo, selected, hoursLeft, previewRun, onPreviewEnd, ...presses }: SlotProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // The colour tells the kind and the width tells the selection. The slot has a fixed size, so a
  // thicker ring does not push its neighbours.
  const ring = { borderColor: useMoodColor(photo.kind) ?? colors.border, borderWidth: selected ? 3 : 2 };
  const label = moodLabelOf(photo);
  // The run number is the player's key, so another run mounts a new player and the clip starts
  // from the beginning. The play badge is shown only on a clip that is not playing. The picture is
  // hidden from screen readers, because the pressable already carries the label.
  return (
    <View style={styles.cell}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={label}
        accessibilityHint={t("mood.slotHint")}
        accessibilityState={{ selected }}
        style={[styles.slot, ring]}
        {...presses}
      >
        <View aria-hidden style={styles.picture}>
          {previewRun === undefined ? (
            <Avatar userId={userId} avatarId={photo.id} name="" size={PICTURE_SIZE} fallback="surface" />
          ) : (
            <MoodHeroMedia
              key={previewRun}
              userId={userId}
              mood={{ ...photo, until: "" }}
              size={PICTURE_SIZE}
              onPlaybackEnd={onPreviewEnd}
            />
          )}
        </View>
        {photo.hasVideo && previewRun === undefined && (
          <View style={styles.badge}>
            <IconPlay color={colors.onAccent} size={10} />
          </View>
        )}
      </Pressable>
      <Text numberOfLines={1} style={[styles.label, selected && styles.selectedLabel]}>
        {label}
      </Text>
      {selected && hoursLeft !== undefined && (
        <Text style={styles.label}>{t("mood.left", { n: hoursLeft })}</Text>
      )}
    </View>
  );
}

/**
 * A scroll view grows to fill its parent by default, so the strip turns that off to stay as high
 * as its content. The radius of a slot is half its size, 32 of 64, which makes it a circle; `add`
 * brings only the dashed border and relies on `slot` for the shape.
 */
const useStyles = makeStyles(({ colors }) => ({
  strip: { flexGrow: 0, flexShrink: 0 },
  row: {
    // As with one slot, so that nothing below moves when the first comes.
    minHeight: spacing.sm + SLOT_SIZE + spacing.xs + spacing.md,
    alignItems: "flex-start",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingTop: spacing.sm,
    paddingBottom: spacing.md,
  },
  cell: { alignItems: "center" },
  slot: {
    width: SLOT_SIZE,
    height: SLOT_SIZE,
    marginBottom: spacing.xs,
    alignItems: "center",
    justifyContent: "center",
    borderRadius: SLOT_SIZE / 2,
  },
  add: { borderWidth: 2, borderStyle: "dashed", borderColor: colors.brand },
  // A playing clip would take the taps that are meant for its slot.
  picture: { pointerEvents: "none" },
  badge: {
    position: "absolute",
    right: -2,
    bottom: -2,
    width: BADGE_SIZE,
    height: BADGE_SIZE,
    alignItems: "center",
    justifyContent: "center",
    borderRadius: BADGE_SIZE / 2,
    backgroundColor: colors.brand,
  },
  label: { color: colors.muted, fontSize: fontSize.xs, lineHeight: lineHeight.xs },
  selectedLabel: { color: colors.ink },
}));
