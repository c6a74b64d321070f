/*
 * Draws a horizontal strip of thumbnails that centres the current one and mounts only those near
 * the visible part. A scroll offset becomes the first visible position, from which follow both the
 * mounted slice and the range reported through onVisible. Rows loaded for that range come back
 * through messageAt. A press only reports its position: the strip moves when current changes.
 */
import {
  type ComponentRef,
  memo,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import type { ChatMessage, MediaIndexEntry } from "../../chatdata/model/message";
import { makeStyles, spacing } from "../../foundation/theme";
import { Pressable, ScrollView, useWindowDimensions, View } from "../../foundation/trackedToolkit";
import { IconPlay } from "../../uikit/UiKit";
import { MediaThumb } from "../media/MediaThumb";
import { isVideo } from "../media/mediaFacts";
import { galleryCounter, galleryKey } from "./galleryIndex";

interface ThumbStripProps {
  index: readonly MediaIndexEntry[];
  current: number;
  messageAt(position: number): ChatMessage | undefined;
  onSelect(position: number): void;
  /** Asks for the rows of the thumbnails in sight, and of a few more on each side. */
  onVisible(center: number, radius: number): void;
}

const THUMB_SIZE = 44;
/** Every thumbnail has a fixed place, so the strip reaches any of thousands without laying out those before. */
const PITCH = THUMB_SIZE + 3;
const PADDING = spacing.md;
const MOUNTED_WIDTHS_EACH_SIDE = 3;
const ROWS_AHEAD = 2;

/**
 * An offset of PADDING + 100 gives floor(100 / 47) = 2. Offsets within the padding would give -1
 * and are held at 0.
 */
const firstVisibleAt = (offset: number) => Math.max(0, Math.floor((offset - PADDING) / PITCH));

export const ThumbStrip = memo(function ThumbStrip({
  index,
  current,
  messageAt,
  onSelect,
  onVisible,
}: ThumbStripProps) {
  const { width } = useWindowDimensions();
  const length = 2 * PADDING + index.length * PITCH;
  // The offset that puts the middle of the thumbnail at the middle of the window. For position 10
  // and a width of 390 it is PADDING + 470 - 173. The inner limit stops at the strip's end, the
  // outer one at its start, which also covers a strip shorter than the window.
  const centring = Math.max(
    0,
    Math.min(PADDING + current * PITCH + (THUMB_SIZE - width) / 2, length - width),
  );
  const strip = useRef<ComponentRef<typeof ScrollView>>(null);
  // The first placement jumps straight to the current thumbnail; later ones are animated.
  const hasScrolled = useRef(false);
  // Starts from the centred offset and not from 0, so that the first rows asked for are those
  // about to be seen.
  const [first, setFirst] = useState(firstVisibleAt(centring));
  const span = Math.ceil(width / PITCH);
  // A width of 390 gives a span of 9, so with first at 20 this is 29, or less at the end of the
  // index.
  const last = Math.min(first + span, index.length - 1);

  useLayoutEffect(() => {
    strip.current?.scrollTo({ x: centring, animated: hasScrolled.current });
    hasScrolled.current = true;
  }, [centring]);

  // Positions 20 to 29 are reported as centre 25 and radius 5 + 2 = 7, which covers 18 to 32.
  useEffect(
    () => onVisible(Math.round((first + last) / 2), Math.ceil((last - first) / 2) + ROWS_AHEAD),
    [first, last, onVisible],
  );

  // The page's picture goes first: the thumbnails, and then their pictures, are drawn when there is time.
  const isDue = useDeferredValue(true, false);
  const thumbAt = useDeferredValue(messageAt);
  // With a span of 9 and first at 40, positions 13 to 76 are mounted, so a quick scroll still
  // meets thumbnails. Below, from + n turns a place in the slice back into a position in the
  // index.
  const from = Math.max(0, first - MOUNTED_WIDTHS_EACH_SIDE * span);
  const mounted = isDue ? index.slice(from, last + 1 + MOUNTED_WIDTHS_EACH_SIDE * span) : [];
  return (
    <ScrollView
      ref={strip}
      horizontal
      showsHorizontalScrollIndicator={false}
      scrollEventThrottle={16}
      onScroll={({ nativeEvent }) => setFirst(firstVisibleAt(nativeEvent.contentOffset.x))}
      contentContainerStyle={{ width: length, height: THUMB_SIZE }}
      testID="thumb-strip"
    >
      {mounted.map((entry, n) => (
        <Thumb
          key={galleryKey(entry)}
          position={from + n}
          total={index.length}
          message={thumbAt(from + n)}
          isCurrent={from + n === current}
          onSelect={onSelect}
        />
      ))}
    </ScrollView>
  );
});

interface ThumbProps {
  position: number;
  total: number;
  message: ChatMessage | undefined;
  isCurrent: boolean;
  onSelect(position: number): void;
}

/**
 * Stands at a place computed from its position, so it needs no neighbours before it. Until its
 * message is loaded it shows only its background, but can be pressed already.
 */
const Thumb = memo(function Thumb({ position, total, message, isCurrent, onSelect }: ThumbProps) {
  const styles = useStyles();
  return (
    <Pressable
      role="button"
      aria-label={galleryCounter(position, total)}
      aria-current={isCurrent}
      onPress={() => onSelect(position)}
      style={[styles.thumb, isCurrent && styles.current, { left: PADDING + position * PITCH }]}
    >
      {message && <MediaThumb message={message} />}
      {message && isVideo(message) && (
        <View style={styles.play}>
          <IconPlay color="#fff" size={14} />
        </View>
      )}
    </Pressable>
  );
});

const useStyles = makeStyles(({ colors: { gallery } }) => ({
  thumb: {
    position: "absolute",
    width: THUMB_SIZE,
    height: THUMB_SIZE,
    borderRadius: 6,
    overflow: "hidden",
    opacity: 0.7,
    backgroundColor: gallery.thumbBg,
  },
  current: { opacity: 1, borderWidth: 2, borderColor: gallery.ink },
  play: { position: "absolute", right: 2, bottom: 2 },
}));
