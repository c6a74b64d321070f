import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { Gradient } from "./Gradient";

const FADE_HEIGHT = 64;
/** White texts can just be read through it on a white photo. */
const OPACITY = 0.65;

/** Darkens the foot of a photo, up to the height at which the texts over it begin. */
export function PhotoShade({ height }: { height: number }) {
  return (
    <View style={styles.foot}>
      <View style={styles.fade}>
        <Gradient
          name="photoShade"
          from={{ stopColor: "#000000", stopOpacity: 0 }}
          to={{ stopColor: "#000000", stopOpacity: OPACITY }}
        />
      </View>
      <View style={[styles.shade, { height }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  foot: { position: "absolute", left: 0, right: 0, bottom: 0, pointerEvents: "none" },
  fade: { height: FADE_HEIGHT },
  shade: { backgroundColor: `rgba(0,0,0,${OPACITY})` },
});
