/*
 * Shows either the emoji or the stickers, with a row under them that switches between the two. The
 * chosen mode lives in a store outside the component, so it outlasts the panel and is shared by
 * all chats. A pick goes straight to the host's handlers; the panel itself keeps nothing of what
 * was picked.
 */
import type { StickerRef } from "../../content/envelope/payloads";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, radius, spacing } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { create } from "../../platform/store";
import { EmojiPanel } from "../../uikit/emoji/EmojiPanel";
import { usePageColumn } from "../../uikit/frames/pageColumn";
import { BackspaceKey } from "./BackspaceKey";
import { StickerPanel } from "./StickerPanel";

interface ExpressionPanelProps {
  /**
   * A wish and not a promise: the panel may shrink below it when the thread lacks room, down to
   * the minimum height.
   */
  height: number;
  /**
   * False hides the stickers' tab and shows the emoji, whatever mode was chosen.
   */
  stickersEnabled: boolean;
  onPickEmoji(emoji: string): void;
  onBackspace(): void;
  onPickSticker(sticker: StickerRef): void;
}

type Mode = "emoji" | "stickers";

/** Both rows of tabs; what they lead to gives way to the rest of the thread. */
const MIN_HEIGHT = 96;

/** The panel opens in the mode that was chosen last, in whichever chat. */
const useChosenMode = create<Mode>()(() => "emoji");

/** Takes the keyboard's place under the composer. */
export function ExpressionPanel({
  height,
  stickersEnabled,
  onPickEmoji,
  onBackspace,
  onPickSticker,
}: ExpressionPanelProps) {
  const styles = useStyles();
  const paddingHorizontal = usePageColumn().margin;
  // Added to the minimum height as well as to the padding, so that the inset takes nothing from
  // the two rows of tabs. An inset of 34 makes the minimum 96 + 34 = 130.
  const paddingBottom = useSafeAreaInsets().bottom;
  // The choice itself is left alone where stickers are off, so a later chat that allows them opens
  // with the stickers again.
  const showsStickers = useChosenMode() === "stickers" && stickersEnabled;
  return (
    <View
      testID="expression-panel"
      style={[
        styles.panel,
        { height, minHeight: MIN_HEIGHT + paddingBottom, paddingHorizontal, paddingBottom },
      ]}
    >
      {showsStickers ? <StickerPanel onPick={onPickSticker} /> : <EmojiPanel onPick={onPickEmoji} />}
      <View style={styles.switcher}>
        <View style={styles.side} />
        <View role="tablist" style={styles.modes}>
          <ModeTab mode="emoji" selected={!showsStickers} />
          {stickersEnabled && <ModeTab mode="stickers" selected={showsStickers} />}
        </View>
        <View style={styles.side}>{!showsStickers && <BackspaceKey onBackspace={onBackspace} />}</View>
      </View>
    </View>
  );
}

/**
 * A press writes the mode to the shared store, and the panel renders again from there; no callback
 * to the panel is needed.
 */
function ModeTab({ mode, selected }: { mode: Mode; selected: boolean }) {
  const styles = useStyles();
  return (
    <Pressable
      role="tab"
      aria-selected={selected}
      hitSlop={0}
      onPress={() => useChosenMode.setState(mode)}
      style={[styles.tab, selected && styles.selectedTab]}
    >
      <Text style={[styles.label, selected && styles.selectedLabel]}>{t(`chats.${mode}.tab`)}</Text>
    </Pressable>
  );
}

/**
 * Both sides of the switcher have the same width of 44, so the tabs stay in the middle although
 * the backspace key stands on one side, and do not move when it goes away with the emoji.
 */
const useStyles = makeStyles(({ colors }) => ({
  panel: {
    flexShrink: 1,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
    backgroundColor: colors.surface,
  },
  switcher: {
    flexDirection: "row",
    alignItems: "center",
    minHeight: 44,
    paddingHorizontal: spacing.sm,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
  },
  side: { width: 44, alignItems: "center" },
  modes: { flex: 1, flexDirection: "row", justifyContent: "center", gap: spacing.sm },
  tab: { paddingVertical: 6, paddingHorizontal: spacing.md, borderRadius: radius.pill },
  selectedTab: { backgroundColor: colors.surfaceMuted },
  label: { color: colors.muted, fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
  selectedLabel: { color: colors.ink },
}));
