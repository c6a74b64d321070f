/*
 * Lays dark badges over a photo: a disc with a download icon, or a pill that tells why the file is
 * gone. Both fill their parent with an overlay that centres them and takes no presses, so a tap
 * reaches what lies beneath.
 */
import type { MediaState } from "../../chatdata/model/message";
import { fontSize, spacing } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { IconDownload } from "../icons/arrows";
import { mediaGoneLabel } from "./mediaGoneLabel";

// These lie on photos, so they do not follow the theme.
const SHADE = "rgba(0,0,0,0.45)";
const ON_SHADE = "#fff";

/**
 * Everything follows from `size`: 44 gives a radius of 22 and an icon of 22. Only the icon is
 * rounded, so 45 gives 22.5 and 23.
 */
export function DownloadBadge({ size = 44 }: { size?: number }) {
  return (
    <View style={[StyleSheet.absoluteFill, styles.overlay]}>
      <View style={[styles.disc, { width: size, height: size, borderRadius: size / 2 }]}>
        <IconDownload color={ON_SHADE} size={Math.round(size / 2)} />
      </View>
    </View>
  );
}

/**
 * Draws nothing while the file is here or can still be fetched, since the label is then undefined.
 * `compact` keeps the text at size 10 whatever the user's font scale, so that large type does not
 * outgrow the small pill.
 */
export function MediaGoneBadge({ state, compact }: { state: MediaState | undefined; compact?: boolean }) {
  const label = mediaGoneLabel(state);
  if (!label) return null;
  return (
    <View style={[StyleSheet.absoluteFill, styles.overlay, styles.inset]}>
      <View style={[styles.pill, compact && styles.compactPill]}>
        <Text
          numberOfLines={3}
          allowFontScaling={!compact}
          style={[styles.label, compact && styles.compactLabel]}
        >
          {label}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  overlay: { alignItems: "center", justifyContent: "center", pointerEvents: "none" },
  inset: { padding: spacing.xs },
  disc: { alignItems: "center", justifyContent: "center", backgroundColor: SHADE },
  pill: {
    maxWidth: "90%",
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
    borderRadius: 16,
    backgroundColor: SHADE,
  },
  compactPill: { paddingHorizontal: spacing.xs, paddingVertical: 2, borderRadius: 10 },
  label: { color: ON_SHADE, fontSize: fontSize.sm, textAlign: "center" },
  compactLabel: { fontSize: 10 },
});
