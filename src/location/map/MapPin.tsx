import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { Circle, Path, Svg } from "../../platform/svg";

const TEARDROP =
  "M12 .5C5.65.5.5 5.5.5 11.75.5 20 12 31.5 12 31.5S23.5 20 23.5 11.75C23.5 5.5 18.35.5 12 .5Z";

/** Its tip is the middle of its bottom edge. */
export function MapPin({ size = 40 }: { size?: number }) {
  return (
    <Svg testID="map-pin" width={(size * 3) / 4} height={size} viewBox="0 0 24 32">
      <Path d={TEARDROP} fill="#E53935" stroke="#000000" strokeOpacity={0.25} strokeWidth={1} />
      <Circle cx={12} cy={11.5} r={4.5} fill="#FFFFFF" />
    </Svg>
  );
}

/** Lies over a map, with its tip on the map's centre. */
export function CentrePin({ size }: { size: number }) {
  return (
    <View style={[StyleSheet.absoluteFill, styles.centre, { paddingBottom: size }]}>
      <MapPin size={size} />
    </View>
  );
}

const styles = StyleSheet.create({
  centre: { alignItems: "center", justifyContent: "center", pointerEvents: "none" },
});
