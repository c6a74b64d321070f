/*
 * Shows the state of a backup as a line of text, with a bar under it when the progress can be
 * expressed as a fraction. The same line is the accessibility label. A null fraction leaves out
 * both the bar and the accessibility value.
 */
import { makeStyles, radius, spacing } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";
import { Note } from "../../uikit/forms/Note";
import { type BackupProgress, progressFraction } from "./progress";
import { backupProgressLine } from "./texts";

export function BackupProgressBar({ progress }: { progress: BackupProgress }) {
  const styles = useStyles();
  const line = backupProgressLine(progress);
  // It is compared with null below because 0 is a real fraction and still draws an empty track. A
  // fraction of 0.256 is announced as 26 and drawn at 25.6%.
  const fraction = progressFraction(progress);
  return (
    <View
      accessibilityRole="progressbar"
      accessibilityLabel={line}
      accessibilityValue={
        fraction === null ? undefined : { min: 0, max: 100, now: Math.round(fraction * 100) }
      }
      style={styles.bar}
    >
      <Note style={styles.line}>{line}</Note>
      {fraction !== null && (
        <View style={styles.track}>
          <View style={[styles.fill, { width: `${fraction * 100}%` }]} />
        </View>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  bar: { gap: spacing.xs },
  line: { fontVariant: ["tabular-nums"] },
  track: { height: 4, borderRadius: radius.pill, backgroundColor: colors.surfaceMuted, overflow: "hidden" },
  fill: { height: "100%", backgroundColor: colors.brand },
}));
