/*
 * Draws the gallery's pages over a separate backdrop and connects the gallery view, the playback
 * object and the zoom pager. A swipe reaches the gallery through onPageChange, while a position
 * that changes elsewhere goes to the pager through its ref. A vertical pull feeds one animated
 * value, which both moves the pages and dims the backdrop.
 */
import { type RefObject, useLayoutEffect } from "react";
import type { MediaIndexEntry } from "../../chatdata/model/message";
import { motion, useTheme } from "../../foundation/theme";
import { Animated, StyleSheet, useWindowDimensions } from "../../foundation/trackedToolkit";
import { type ZoomHandle, ZoomPager } from "../../platform/zoom";
import { animateTo, useAnimatedValue } from "../../uikit/motion/animate";
import { MAX_SCALE, ZOOM_RULES } from "../media/viewerZoom";
import { containedBox, GalleryPage, statedFrame } from "./GalleryPage";
import { galleryKey } from "./galleryIndex";
import type { MediaGalleryView } from "./useMediaGallery";
import type { PagePlayback } from "./usePagePlayback";

interface GalleryPagerProps {
  ref: RefObject<ZoomHandle | null>;
  gallery: MediaGalleryView;
  playback: PagePlayback;
  onTap(): void;
  onClose(): void;
}

/** A pull that is released farther away than this, up or down, closes the gallery. */
export const CLOSE_PULL = 120;
/**
 * Lies beyond CLOSE_PULL, so the fade is still under way at the closing limit: a pull of 120
 * leaves the backdrop at 0.7.
 */
const FULL_FADE_PULL = 300;
const FADED_OPACITY = 0.25;
/** The page on screen and one on each side. */
const PAGES_KEPT = 3;
/**
 * One shared array, so that the default keeps its identity from render to render.
 */
const NO_ITEMS: readonly MediaIndexEntry[] = [];

/** The pages on their backdrop, which fades as they are pulled away. */
export function GalleryPager({ ref, gallery, playback, onTap, onClose }: GalleryPagerProps) {
  const { index = NO_ITEMS, current, messageAt } = gallery;
  const backgroundColor = useTheme().colors.gallery.bg;
  const window = useWindowDimensions();
  const pull = useAnimatedValue(0);
  const frame = statedFrame(messageAt(current));

  // A thumbnail or a removal moves the gallery without a swipe.
  useLayoutEffect(() => ref.current?.goTo(current), [ref, current]);

  // During the gesture the pages follow the finger directly, and only a release decides. The
  // comparison is strict and ignores direction: 120 glides back to 0, while 121 or -121 closes.
  function follow({ distance, released }: { distance: number; released: boolean }) {
    if (!released) pull.setValue(distance);
    else if (Math.abs(distance) > CLOSE_PULL) onClose();
    else animateTo(pull, 0, motion.enter).start();
  }

  // A pull of 150 either way is half of the range and gives 0.625. Without the clamp the opacity
  // would go on falling past 300 and reach zero at 400.
  const opacity = pull.interpolate({
    inputRange: [-FULL_FADE_PULL, 0, FULL_FADE_PULL],
    outputRange: [FADED_OPACITY, 1, FADED_OPACITY],
    extrapolate: "clamp",
  });

  return (
    <>
      <Animated.View style={[StyleSheet.absoluteFill, { backgroundColor, opacity }]} />
      <Animated.View style={[StyleSheet.absoluteFill, { transform: [{ translateY: pull }] }]}>
        {index.length > 0 && (
          <ZoomPager
            ref={ref}
            items={index}
            itemKey={(position) => (index[position] ? galleryKey(index[position]) : "")}
            initialIndex={gallery.startIndex}
            pagesKept={PAGES_KEPT}
            maxScale={MAX_SCALE}
            rules={ZOOM_RULES}
            contentSize={frame && containedBox(frame, window)}
            onPageChange={gallery.goTo}
            onTap={onTap}
            onVerticalPull={follow}
            renderPage={(position) => (
              <GalleryPage
                {...playback.events}
                ref={playback.player}
                message={messageAt(position)}
                active={position === current}
                playback={playback}
              />
            )}
          />
        )}
      </Animated.View>
    </>
  );
}
