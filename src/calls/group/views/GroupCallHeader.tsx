/*
 * Draws the bar over a running group call: title and subtitle with the layout switch, then whoever
 * is speaking beside the state of the connection. The two parts are stacked, or share one line
 * when the window is low but wide enough. The bar is positioned absolutely and pushes nothing
 * down, so its height is exported as a hook for views that must keep clear of it. The layout
 * belongs to the caller, and the switch only reports a press.
 */
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, radius, spacing } from "../../../foundation/theme";
import { Pressable, StyleSheet, Text, useWindowDimensions, View } from "../../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../../platform/safeArea";
import { useIsWindowLow } from "../../../uikit/frames/useIsWindowLow";
import { IconLayoutGrid, IconLayoutList, IconLayoutStage, IconSpeaker } from "../../../uikit/UiKit";
import { CALL_UI } from "../../conference/callUi";
import type { CallSnapshot } from "../../conference/snapshot";
import { CallLinkBar } from "../../controls/CallLinkBar";
import { formatCallClock, useTalkClock } from "../../controls/talkClock";
import type { GroupCallLayout } from "./layoutStore";

/**
 * Both heights leave out the safe area, which is added to them where the header is drawn.
 */
const GROUP_HEADER_HEIGHT = 124;
const LOW_GROUP_HEADER_HEIGHT = 64;
/** In a narrower window, title, speaker and connection do not fit on one line. */
const NARROWEST_LINE = 480;
const SWITCH_SIZE = 40;

const LAYOUT_ICONS = { grid: IconLayoutGrid, stage: IconLayoutStage, list: IconLayoutList };

/**
 * A low window 800 wide gets the low header, while one 400 wide keeps the tall one. useIsWindowLow
 * stands before the && so that it runs in each render, as a hook must.
 */
function useIsHeaderLow(): boolean {
  const { width } = useWindowDimensions();
  return useIsWindowLow() && width >= NARROWEST_LINE;
}

/**
 * A caller that places something below the header has to add the top inset itself.
 */
export const useGroupHeaderHeight = () => (useIsHeaderLow() ? LOW_GROUP_HEADER_HEIGHT : GROUP_HEADER_HEIGHT);

interface GroupCallHeaderProps extends Pick<CallSnapshot, "status" | "link"> {
  title: string;
  /** The number of participants includes the user. */
  count: number;
  speakerName?: string;
  speakerIsMe: boolean;
  layout: GroupCallLayout;
  onSwitchLayout(): void;
}

export function GroupCallHeader(props: GroupCallHeaderProps) {
  const { title, status, link, count, speakerName, speakerIsMe, layout, onSwitchLayout } = props;
  const { top } = useSafeAreaInsets();
  // With a top inset of 44, the header is 168 high, or 108 when low.
  const height = top + useGroupHeaderHeight();
  const isLow = useIsHeaderLow();
  const otherSpeaker = speakerName && t("groupCall.speakingNow", { name: speakerName });
  // The user goes first: speakerName is ignored while speakerIsMe is set. With neither, the value
  // is falsy and no chip is drawn.
  const speaker = speakerIsMe ? t("groupCall.youSpeaking") : otherSpeaker;
  // The empty View stands in for a missing chip. The row spreads its children apart, and a lone
  // CallLinkBar would move to the left edge.
  return (
    <View style={[styles.header, { height, paddingTop: top + spacing.md }, isLow && styles.lowHeader]}>
      <View style={[styles.titleRow, isLow && styles.lowTitleRow]}>
        <View style={styles.titles}>
          <Text accessibilityRole="header" numberOfLines={1} style={styles.title}>
            {title}
          </Text>
          <Subtitle status={status} count={count} />
        </View>
        <LayoutSwitch layout={layout} onPress={onSwitchLayout} />
      </View>
      <View style={[styles.statusRow, isLow && styles.lowStatusRow]}>
        {speaker ? <SpeakerChip text={speaker} /> : <View />}
        <CallLinkBar link={link} />
      </View>
    </View>
  );
}

/**
 * The clock's hook runs for every status, though only "talking" shows its duration. The texts are
 * keyed by status, so a new status needs an entry here.
 */
function Subtitle({ status, count }: Pick<GroupCallHeaderProps, "status" | "count">) {
  const duration = formatCallClock(useTalkClock(status));
  const texts = {
    connecting: t("call.connecting"),
    waiting: t("groupCall.headerCount", { count }),
    talking: t("groupCall.headerSubtitle", { count, duration }),
  };
  return (
    <Text numberOfLines={1} style={styles.subtitle}>
      {texts[status]}
    </Text>
  );
}

function LayoutSwitch({ layout, onPress }: { layout: GroupCallLayout; onPress(): void }) {
  // The icon and the label name the layout in use, not the one a press would bring.
  const Icon = LAYOUT_ICONS[layout];
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t("groupCall.layout.switch", { name: t(`groupCall.layout.${layout}`) })}
      hitSlop={8}
      onPress={onPress}
      style={({ pressed }) => [styles.layoutSwitch, pressed && { opacity: CALL_UI.pressedOpacity }]}
    >
      <Icon size={20} color={CALL_UI.speakingText} />
    </Pressable>
  );
}

function SpeakerChip({ text }: { text: string }) {
  return (
    <View style={styles.chip}>
      <IconSpeaker size={14} color={CALL_UI.speakingText} />
      <Text numberOfLines={1} style={styles.chipText}>
        {text}
      </Text>
    </View>
  );
}

/**
 * The subtitle uses digits of equal width, so the text does not shift as the clock runs. The chip
 * and its text may shrink, which cuts a long name short and leaves room for the connection.
 */
const styles = StyleSheet.create({
  header: {
    position: "absolute",
    top: 0,
    left: 0,
    right: 0,
    gap: spacing.sm,
    paddingHorizontal: spacing.lg,
    backgroundColor: CALL_UI.audioBg,
    pointerEvents: "none",
  },
  lowHeader: { flexDirection: "row" },
  lowTitleRow: { flex: 1 },
  lowStatusRow: { maxWidth: "50%" },
  titleRow: { flexDirection: "row", alignItems: "center", gap: spacing.md },
  titles: { flex: 1, gap: 2 },
  title: { fontSize: fontSize.lg, fontWeight: fontWeight.semibold, color: CALL_UI.headerText },
  subtitle: { fontSize: fontSize.sm, color: CALL_UI.headerSubText, fontVariant: ["tabular-nums"] },
  layoutSwitch: {
    width: SWITCH_SIZE,
    height: SWITCH_SIZE,
    borderRadius: SWITCH_SIZE / 2,
    alignItems: "center",
    justifyContent: "center",
    backgroundColor: CALL_UI.groupChip,
    pointerEvents: "auto",
  },
  statusRow: {
    height: 40,
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "space-between",
    gap: spacing.md,
  },
  chip: {
    flexShrink: 1,
    flexDirection: "row",
    alignItems: "center",
    gap: 6,
    paddingVertical: 6,
    paddingHorizontal: spacing.md,
    borderRadius: radius.lg,
    backgroundColor: CALL_UI.groupChip,
  },
  chipText: { flexShrink: 1, fontSize: fontSize.sm, color: CALL_UI.speakingText },
});
