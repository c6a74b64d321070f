/*
 * Lays a play sign on a dark, half-transparent disc over the whole of its parent and centres it
 * there. The layer ignores touches, so a tap reaches whatever lies beneath.
 */
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { IconPlay } from "../icons/media";

/**
 * Disc and icon sizes are chosen together, which keeps the icon at about half the disc's width.
 */
const SIZES = { small: { disc: 44, icon: 22 }, large: { disc: 64, icon: 34 } } as const;

/** Lies on the centre of a video that stands still. */
export function PlayBadge({ size = "large" }: { size?: keyof typeof SIZES }) {
  const { disc, icon } = SIZES[size];
  return (
    <View style={[StyleSheet.absoluteFill, styles.centred, styles.untouchable]} testID="play-badge">
      <View style={[styles.centred, styles.disc, { width: disc, height: disc, borderRadius: disc / 2 }]}>
        <IconPlay color="#fff" size={icon} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  centred: { alignItems: "center", justifyContent: "center" },
  untouchable: { pointerEvents: "none" },
  disc: { backgroundColor: "rgba(0,0,0,0.45)" },
});
