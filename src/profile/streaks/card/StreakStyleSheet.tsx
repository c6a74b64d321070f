/*
 * Shows the streak card in a bottom sheet together with the visibility switch and the tiles for
 * choosing a style. The codes are split by groupStyles into plain styles and two groups of pets,
 * and each group goes to its own TileGrid with one shared set of props. A press only reports the
 * code through onSelect; the selection changes when the parent passes a new current style. The
 * motion clock wraps both the card and the tiles and runs under the same flag as their animations.
 */
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, radius, spacing, useTheme } from "../../../foundation/theme";
import { Pressable, Text, View } from "../../../foundation/trackedToolkit";
import { BottomSheet } from "../../../uikit/modals/BottomSheet";
import { SheetScrollView } from "../../../uikit/modals/SheetScrollView";
import { SheetTitle } from "../../../uikit/modals/SheetTitle";
import { MotionClockProvider } from "../../../uikit/streaks/motion/motionClock";
import type { StreakView } from "../../../uikit/streaks/streakView";
import { groupStyles, resolveStyle } from "../../../uikit/streaks/styles";
import { StreakPreview } from "../../../uikit/UiKit";
import { StreakVisibilityRow } from "../StreakVisibilityRow";
import { streakPreviewView } from "./cardRules";
import { StreakCardBody } from "./StreakCardBody";
import type { StreakCardProps } from "./useStreakCard";

const TILE_ART = 40;

interface StreakStyleSheetProps extends StreakCardProps {
  visible: boolean;
  onClose(): void;
  /**
   * These are the style codes on offer. The name is changed to codes inside the component, where
   * styles means the style sheet.
   */
  styles: readonly string[];
  current?: string;
  /**
   * When this is false the tiles are disabled and faded and a hint appears above the card. The
   * visibility row does not depend on it.
   */
  canEdit: boolean;
  hidden: boolean;
  onToggleHidden(hidden: boolean): void;
  onSelect(code: string): void;
}

/**
 * The fields of the sheet are taken out by name, and what remains in card is passed on to the card
 * body.
 */
export function StreakStyleSheet(props: StreakStyleSheetProps) {
  const {
    visible,
    onClose,
    styles: codes,
    current,
    canEdit,
    hidden,
    onToggleHidden,
    onSelect,
    ...card
  } = props;
  const styles = useStyles();
  // One flag drives the clock, the card and the tiles, so all of them stop when the sheet closes
  // or when the device should not animate.
  const animate = visible && card.animate;
  const { plain, male, female } = groupStyles(codes);
  // The three grids share these props. The current style may be absent, so it is resolved first:
  // the tiles compare their codes with the resolved one, while the card body gets the raw value.
  // The view is the preview one, so that a short or absent streak does not leave the tiles with
  // unfinished art.
  const tiles = {
    selected: resolveStyle(current),
    view: streakPreviewView(card.view),
    canEdit,
    animate,
    onSelect,
  };

  return (
    <BottomSheet visible={visible} onClose={onClose} animationType="fade">
      <SheetTitle text={t("streak.style.title")} />
      {!canEdit && <Text style={styles.hint}>{t("streak.style.adminOnly")}</Text>}
      <MotionClockProvider active={animate}>
        <SheetScrollView>
          <StreakCardBody {...card} style={current} animate={animate} />
          <StreakVisibilityRow hidden={hidden} onChange={onToggleHidden} />
          <TileGrid codes={plain} {...tiles} />
          {male.length + female.length > 0 && <Text style={styles.section}>{t("streak.style.pets")}</Text>}
          <TileGrid caption={t("streak.style.petsMale")} codes={male} {...tiles} />
          <TileGrid caption={t("streak.style.petsFemale")} codes={female} {...tiles} />
        </SheetScrollView>
      </MotionClockProvider>
    </BottomSheet>
  );
}

/**
 * The caption is optional because the plain styles stand without one.
 */
interface TileGridProps extends Pick<StreakStyleSheetProps, "canEdit" | "animate" | "onSelect"> {
  caption?: string;
  codes: readonly string[];
  selected: string;
  view: StreakView;
}

function TileGrid({ caption, codes, selected, view, canEdit, animate, onSelect }: TileGridProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // An empty group draws nothing, its caption included. The caller therefore checks for emptiness
  // only for the heading that both pet groups share.
  if (codes.length === 0) return null;
  return (
    <>
      {caption ? <Text style={styles.hint}>{caption}</Text> : null}
      <View style={styles.grid}>
        {codes.map((code) => (
          <View key={code} style={styles.cell}>
            <Pressable
              testID={`streak-style-${code}`}
              accessibilityRole="button"
              accessibilityState={{ selected: code === selected, disabled: !canEdit }}
              disabled={!canEdit}
              onPress={() => onSelect(code)}
              style={[styles.tile, code === selected && styles.selected, !canEdit && styles.locked]}
            >
              <StreakPreview
                style={code}
                view={view}
                size={TILE_ART}
                backdrop={colors.surface}
                animate={animate}
              />
              <Text numberOfLines={1} maxFontSizeMultiplier={1} style={styles.label}>
                {t(`streak.style.${code}`) ?? code}
              </Text>
            </Pressable>
          </View>
        ))}
      </View>
    </>
  );
}

/**
 * A cell takes a quarter of the width, which gives four tiles in a row. The space between tiles is
 * padding inside the cells, because a gap added to four times 25% would push the fourth tile onto
 * the next line.
 */
const useStyles = makeStyles(({ colors }) => ({
  hint: { paddingHorizontal: spacing.lg, color: colors.muted, fontSize: fontSize.sm },
  section: {
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    color: colors.ink,
    fontSize: fontSize.sm,
    fontWeight: fontWeight.semibold,
  },
  grid: {
    flexDirection: "row",
    flexWrap: "wrap",
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
  },
  cell: { width: "25%", padding: spacing.xs },
  tile: {
    alignItems: "center",
    gap: spacing.sm,
    paddingTop: spacing.md,
    paddingBottom: spacing.sm,
    borderWidth: 1.5,
    borderColor: colors.border,
    borderRadius: radius.md,
  },
  selected: { borderColor: colors.brand, backgroundColor: colors.brandSoft },
  locked: { opacity: 0.5 },
  label: { maxWidth: "100%", color: colors.ink, fontSize: fontSize.xs },
}));
