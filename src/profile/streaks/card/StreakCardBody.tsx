/*
 * Stacks the streak card in one column: the art around the avatar, the text rows, the stage track
 * and the restore block. The rows come from streakCardRows, which reads the remaining times and
 * the restore limits from the same props, so the choice of wording stays out of the layout. The
 * view feeds the art, the rows and the track, while the restore block gets only its kind.
 */
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";
import { StreakPreview } from "../../../uikit/UiKit";
import { StreakRestoreBlock } from "../restore/StreakRestoreBlock";
import { streakCardRows } from "./cardRules";
import { StreakStageTrack } from "./StreakStageTrack";
import { STREAK_CARD_ART, type StreakCardProps } from "./useStreakCard";

/**
 * Each row takes its text key as its React key, so streakCardRows must not give the same key
 * twice.
 */
export function StreakCardBody(props: StreakCardProps & { style?: string }) {
  const { style, view, avatar, conversationId, animate } = props;
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.card}>
      <View style={styles.art}>
        <StreakPreview
          style={style}
          view={view}
          size={STREAK_CARD_ART}
          backdrop={colors.surface}
          animate={animate}
        >
          {avatar}
        </StreakPreview>
      </View>
      {streakCardRows(view, props).map(({ key, params, headline }) => (
        <Text key={key} textBreakStrategy="balanced" style={headline ? styles.headline : styles.row}>
          {t(key, params)}
        </Text>
      ))}
      <StreakStageTrack style={style} view={view} />
      <StreakRestoreBlock conversationId={conversationId} kind={view.kind} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  card: { gap: spacing.xs, paddingHorizontal: spacing.lg, paddingBottom: spacing.md },
  art: { alignItems: "center", paddingVertical: spacing.md },
  headline: { color: colors.ink, fontSize: fontSize.lg, fontWeight: fontWeight.bold, textAlign: "center" },
  row: { color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.sm, textAlign: "center" },
}));
