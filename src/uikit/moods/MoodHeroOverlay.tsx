import { type ReactNode, useState } from "react";
import type { MoodRef } from "../../chatdata/directory/mood";
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, View } from "../../foundation/trackedToolkit";
import { useLayoutSize } from "../heroes/useLayoutSize";
import { type BoxSize, type Corner, type MoodBadgeLayout, moodBadgeLayout } from "./badgeLayout";
import { horizontalSwipe } from "./horizontalSwipe";
import { useMoodColor } from "./kinds";
import { MoodBadge } from "./MoodBadge";
import { MoodHeroMedia } from "./MoodHeroMedia";
import { MoodWindow } from "./MoodWindow";
import { useMoodSwap } from "./useMoodSwap";

export interface MoodHeroOverlayProps {
  userId: string;
  name: string;
  mood: MoodRef;
  /** The satellite, the small round mood picture on the avatar, takes its size from this. */
  avatarSize: number;
  /** Where in the box the satellite's top left corner lies. */
  anchor(box: BoxSize, layout: MoodBadgeLayout): Corner;
  children: ReactNode;
  /**
   * This is true for an avatar in a row or a header, and false for a profile's hero, which is measured and
   * can be swiped.
   */
  compact?: boolean;
  backgroundColor?: string;
  onUnavailable?(): void;
}

/** Puts a mood's satellite on its children. A tap grows it into a large picture, which then returns. */
export function MoodHeroOverlay({
  userId,
  name,
  mood,
  avatarSize,
  anchor,
  children,
  compact = false,
  backgroundColor,
  onUnavailable,
}: MoodHeroOverlayProps) {
  const { colors } = useTheme();
  const ringColor = useMoodColor(mood.kind);
  const { phase, progress, send } = useMoodSwap(mood.hasVideo);
  const { onLayout, ...measured } = useLayoutSize();
  const trigger = () => send("trigger");
  const [swipeHandlers] = useState(() => horizontalSwipe(trigger));

  const box = compact ? { width: avatarSize, height: avatarSize } : measured;
  const layout = moodBadgeLayout(avatarSize);
  const satelliteAt = layout && box.width > 0 && box.height > 0 ? anchor(box, layout) : null;

  return (
    <View
      testID="mood-hero"
      {...(compact ? { style: box } : { style: styles.hero, onLayout, ...swipeHandlers })}
    >
      {children}
      {layout && satelliteAt && (
        <Pressable
          // An avatar mostly stands in a row that is a button itself, and buttons cannot be nested.
          accessibilityRole={compact ? undefined : "button"}
          accessibilityLabel={t("mood.showMood")}
          hitSlop={8}
          onPress={trigger}
          style={[styles.satellite, satelliteAt, phase !== "rest" && styles.unseen]}
        >
          <MoodBadge
            userId={userId}
            name={name}
            moodId={mood.id}
            size={layout.satellite.size}
            ring={layout.ring}
            gap={layout.gap}
            ringColor={ringColor}
            backgroundColor={backgroundColor ?? colors.surface}
            onUnavailable={onUnavailable}
          />
        </Pressable>
      )}
      {layout && satelliteAt && phase !== "rest" && (
        <MoodWindow
          box={box}
          layout={layout}
          satelliteAt={satelliteAt}
          progress={progress}
          ringColor={ringColor}
          onPress={trigger}
        >
          <MoodHeroMedia
            userId={userId}
            mood={mood}
            size={box.width}
            height={box.height}
            square
            active={phase !== "returning"}
            onPlaybackEnd={() => send("playbackDone")}
          />
        </MoodWindow>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  // The browser keeps the vertical movements for scrolling and leaves the others to the swipe.
  hero: { touchAction: "pan-y" },
  satellite: { position: "absolute" },
  unseen: { opacity: 0 },
});
