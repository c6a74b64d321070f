/*
 * Draws the row of stages under the card text, with a dash between neighbours and the number of
 * days below each mark. Which marks are reached or current is decided by streakStageTrack; this
 * code only turns those flags into colours, opacity and art. The art depends on the resolved
 * style: a full ring for the ring style, an indicator glyph for the others.
 */
import { Fragment } from "react";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";
import type { StreakKind, StreakView } from "../../../uikit/streaks/streakView";
import { resolveStyle } from "../../../uikit/streaks/styles";
import { StreakIndicator, StreakRing } from "../../../uikit/UiKit";
import { plainView } from "../streakState";
import { type StageMark, streakStageTrack } from "./cardRules";

const RING_SIZE = 16;
const GLYPH_HEIGHT = 24;
const ART_HEIGHT = 32;
/** Six labels share one line, also on a narrow phone. */
const MAX_LABEL_SCALE = 1.15;

/**
 * The dash belongs to the mark on its right, so it darkens once that mark is reached, and stage 1
 * has none.
 */
export function StreakStageTrack({ style, view }: { style?: string; view: StreakView }) {
  const styles = useStyles();
  return (
    <View
      testID="streak-stage-track"
      role="group"
      accessibilityLabel={t("streak.card.stageTrack")}
      style={styles.track}
    >
      {streakStageTrack(view).map((mark) => (
        <Fragment key={mark.stage}>
          {mark.stage > 1 && <View style={[styles.dash, mark.reached && styles.passedDash]} />}
          <View testID={`streak-stage-${mark.stage}`} style={styles.mark}>
            <View style={[styles.art, !mark.reached && styles.ahead]}>
              <MarkArt style={style} mark={mark} kind={view.kind} />
            </View>
            <Text
              maxFontSizeMultiplier={MAX_LABEL_SCALE}
              style={[styles.label, mark.current && styles.current]}
            >
              {t("streak.card.stageDays", { n: mark.days })}
            </Text>
          </View>
        </Fragment>
      ))}
    </View>
  );
}

/**
 * Draws a single mark as an emblem of its stage, not as the progress of the user.
 */
function MarkArt({ style, mark, kind }: { style?: string; mark: StageMark; kind: StreakKind }) {
  const backdrop = useTheme().colors.surface;
  const { stage, days, reached } = mark;
  if (resolveStyle(style) === "ring") {
    // The last two fields replace what plainView gives, so the ring is closed for every mark, also
    // for those still ahead.
    const full = {
      ...plainView(reached ? kind : "gray", { length: days, best: days }),
      next: days,
      progress: 1,
    };
    return <StreakRing view={full} size={RING_SIZE} backdrop={backdrop} />;
  }
  // A mark ahead uses the live art, muted. A reached mark is live only while the streak is alive:
  // for a broken streak at stage 3, marks 1 to 3 are gray and the later ones are muted.
  return (
    <StreakIndicator
      style={style}
      kind={!reached || kind === "alive" ? "alive" : "gray"}
      stage={stage}
      height={GLYPH_HEIGHT}
      backdrop={backdrop}
      muted={!reached}
    />
  );
}

const useStyles = makeStyles(({ colors }) => ({
  track: { flexDirection: "row", justifyContent: "center", marginTop: spacing.md },
  dash: {
    width: 10,
    height: 2,
    flexShrink: 1,
    marginTop: ART_HEIGHT / 2 - 1,
    backgroundColor: colors.border,
  },
  passedDash: { backgroundColor: colors.inkSecondary },
  mark: { minWidth: 44, alignItems: "center", gap: 2 },
  art: { height: ART_HEIGHT, justifyContent: "center" },
  ahead: { opacity: 0.45 },
  label: { color: colors.muted, fontSize: fontSize.xs },
  current: { color: colors.ink, fontWeight: fontWeight.bold },
}));
