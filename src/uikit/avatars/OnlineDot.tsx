/*
 * Draws the online mark as a disc whose size and ring follow the avatar's, with a translated label
 * for screen readers.
 */
import { t } from "../../foundation/i18n/translate";
import { makeStyles } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";

/** Sits in the lower right corner of a box that is as large as the avatar. */
export function OnlineDot({ avatarSize, ringColor }: { avatarSize: number; ringColor: string }) {
  const styles = useStyles();
  // An avatar of 100 gets a dot of 28 with a ring of 6; one of 20 gets the minimum of 10 with a
  // ring of 2.
  const diameter = Math.max(10, Math.round(avatarSize * 0.28));
  const disc = {
    width: diameter,
    height: diameter,
    borderRadius: diameter / 2,
    borderWidth: Math.max(2, Math.round(diameter / 5)),
    borderColor: ringColor,
  };
  return (
    <View style={[styles.dot, disc]} accessibilityRole="image" accessibilityLabel={t("presence.online")} />
  );
}

const useStyles = makeStyles(({ colors }) => ({
  dot: { position: "absolute", right: -1, bottom: -1, backgroundColor: colors.cta, pointerEvents: "none" },
}));
