import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { IconCall, type IconProps } from "../../uikit/UiKit";

/** Draws the handset of the call icon lying down. */
export function HangUpIcon(props: IconProps) {
  return (
    <View style={styles.laidDown}>
      <IconCall {...props} />
    </View>
  );
}

const styles = StyleSheet.create({ laidDown: { transform: [{ rotate: "135deg" }] } });
