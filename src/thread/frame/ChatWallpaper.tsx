/*
 * Draws the chat background: a plain colour with line drawings and dots repeated over it. The
 * drawings and dots are placed once inside a square SVG pattern, and a single rectangle filled
 * with that pattern covers the whole area, so the size of the screen does not change the number of
 * shapes. Both colours come from the theme. The layer ignores touches and is hidden from screen
 * readers.
 */
import { memo, useId } from "react";
import { useTheme } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { Circle, Defs, G, Path, Pattern, Rect, Svg } from "../../platform/svg";

/**
 * Side of the repeated square. A drawing is 20 wide, so its corner must not lie beyond 140 or the
 * edge of the tile cuts it off; the furthest now is the camera, which ends at 140.
 */
const TILE = 160;
/**
 * Also the radius of the dots, which makes them twice as wide as the lines.
 */
const STROKE = 1.6;

/** Each is drawn in a box of 20, whose corner lies at `at` in the tile. */
const GLYPHS = {
  bubble: {
    at: "14 14",
    path: "M4 1h12a4 4 0 0 1 4 4v6a4 4 0 0 1-4 4H9l-5 4v-4a4 4 0 0 1-4-4V5a4 4 0 0 1 4-4z",
  },
  heart: {
    at: "92 20",
    path: "M10 18.5C4 14 1 10.5 1 6.8A4.8 4.8 0 0 1 10 4.5a4.8 4.8 0 0 1 9 2.3c0 3.7-3 7.2-9 11.7z",
  },
  star: { at: "52 66", path: "M10 .8l2.9 6 6.6.9-4.8 4.6 1.2 6.5-5.9-3.1-5.9 3.1 1.2-6.5L.5 7.7l6.6-.9z" },
  notes: {
    at: "118 78",
    path: "M7 16V3.5l11-2.5v12.5M7 16a3 3 0 1 1-6 0 3 3 0 0 1 6 0M18 13.5a3 3 0 1 1-6 0 3 3 0 0 1 6 0",
  },
  handset: {
    at: "16 104",
    path: "M3 1h3.5l2 5L6 7.8a12 12 0 0 0 6.2 6.2l1.8-2.5 5 2V17a2 2 0 0 1-2 2A16 16 0 0 1 1 3a2 2 0 0 1 2-2z",
  },
  camera: {
    at: "82 120",
    path: "M2 5h3l2-3h6l2 3h3a2 2 0 0 1 2 2v9a2 2 0 0 1-2 2H2a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2zM13.5 11a3.5 3.5 0 1 1-7 0 3.5 3.5 0 0 1 7 0",
  },
};

/**
 * Centres in the tile, as x and y. The x alone serves as the React key, so no two dots may share
 * it.
 */
const DOTS = [
  [66, 22],
  [140, 52],
  [30, 70],
  [60, 136],
  [146, 140],
];

export const ChatWallpaper = memo(function ChatWallpaper() {
  const { wallpaper, wallpaperPattern } = useTheme().colors;
  // The fill finds the pattern by its id, so each mounted wallpaper needs one of its own.
  const tileId = useId();
  return (
    <View
      aria-hidden
      testID="chat-wallpaper"
      style={[StyleSheet.absoluteFill, { backgroundColor: wallpaper, pointerEvents: "none" }]}
    >
      <Svg width="100%" height="100%">
        <Defs>
          <Pattern id={tileId} width={TILE} height={TILE} patternUnits="userSpaceOnUse">
            <G
              fill="none"
              stroke={wallpaperPattern}
              strokeWidth={STROKE}
              strokeLinecap="round"
              strokeLinejoin="round"
            >
              {Object.entries(GLYPHS).map(([name, { at, path }]) => (
                <Path key={name} d={path} transform={`translate(${at})`} />
              ))}
            </G>
            {DOTS.map(([x, y]) => (
              <Circle key={x} cx={x} cy={y} r={STROKE} fill={wallpaperPattern} />
            ))}
          </Pattern>
        </Defs>
        <Rect width="100%" height="100%" fill={`url(#${tileId})`} />
      </Svg>
    </View>
  );
});
