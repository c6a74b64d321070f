/*
 * Draws the editor's fixed controls: the header with close, undo and redo, the tabs, and the round
 * Done button. Nothing here holds state. The owner passes the open tab and the callbacks, and
 * leaves out a callback to switch that control off, so what is allowed at a given moment is
 * decided in one place outside.
 */
import { t } from "../../foundation/i18n/translate";
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import {
  IconBrush,
  IconCheck,
  IconClose,
  type IconComponent,
  IconCrop,
  IconRedo,
  IconType,
  IconUndo,
} from "../../uikit/UiKit";
import { DISABLED_OPACITY, EDITOR_COLORS } from "./controls/editorColors";
import { RoundButton } from "./controls/RoundButton";
import { useToolColumn } from "./controls/toolColumn";
import { EDITOR_TABS, type EditorTab } from "./editorStore";

/**
 * Typed by EditorTab, so a tab added there does not compile until it has an icon here.
 */
const TAB_ICONS: Record<EditorTab, IconComponent> = { crop: IconCrop, text: IconType, draw: IconBrush };

/**
 * The header row and the tabs beside it share this height, which keeps them in line.
 */
export const HEADER_HEIGHT = 52;

const { content, accent } = EDITOR_COLORS;

/** A control without its callback is disabled. */
interface EditorHeaderProps {
  tab: EditorTab;
  /**
   * Required, unlike the others: the editor can be asked to close even while it loads or is
   * locked.
   */
  onClose(): void;
  onTab?(tab: EditorTab): void;
  onUndo?(): void;
  onRedo?(): void;
}

/**
 * A tool column of 0 puts the tabs in a row of their own below the title. With a column, they are
 * taken out of the flow and fill its width at the right edge, in the space the screen keeps free
 * as padding.
 */
export function EditorHeader({ tab: current, onClose, onTab, onUndo, onRedo }: EditorHeaderProps) {
  const toolColumn = useToolColumn();
  return (
    <>
      <View style={styles.header}>
        <RoundButton label={t("photoEdit.close")} onPress={onClose}>
          <IconClose size={24} color={content} />
        </RoundButton>
        <Text accessibilityRole="header" numberOfLines={1} adjustsFontSizeToFit style={styles.title}>
          {t("photoEdit.title")}
        </Text>
        <RoundButton label={t("photoEdit.undo")} onPress={onUndo}>
          <IconUndo size={22} color={content} />
        </RoundButton>
        <RoundButton label={t("photoEdit.redo")} onPress={onRedo}>
          <IconRedo size={22} color={content} />
        </RoundButton>
      </View>
      <View
        accessibilityRole="tablist"
        style={[
          styles.tabs,
          // The veil under a caption that is being typed does not reach this far.
          toolColumn > 0 && [styles.tabsBeside, { width: toolColumn }, !onTab && styles.disabled],
        ]}
      >
        {EDITOR_TABS.map((tab) => {
          // Here tab is the one being drawn; the open one goes by the name current.
          const [Icon, selected] = [TAB_ICONS[tab], tab === current];
          return (
            <Pressable
              key={tab}
              accessibilityRole="tab"
              accessibilityLabel={t(`photoEdit.tab.${tab}`)}
              accessibilityState={{ selected }}
              disabled={!onTab}
              onPress={() => onTab?.(tab)}
              style={[styles.tab, selected && styles.selectedTab]}
            >
              <Icon size={22} color={selected ? accent : content} />
            </Pressable>
          );
        })}
      </View>
    </>
  );
}

/**
 * Being busy does not disable the button by itself: the owner must also withhold onPress. Busy
 * shows the spinner at full strength, while a missing onPress without busy dims the check mark.
 */
export function DoneButton({
  bottomInset,
  busy,
  onPress,
}: {
  /**
   * The button is placed from the screen's edge, past any padding, so the inset is added here: 34
   * puts it 42 above the bottom.
   */
  bottomInset: number;
  busy: boolean;
  onPress?(): void;
}) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t("photoEdit.done")}
      accessibilityState={{ busy }}
      disabled={!onPress}
      onPress={onPress}
      style={[styles.done, { bottom: bottomInset + 8 }, !onPress && !busy && styles.disabled]}
    >
      {busy ? <ActivityIndicator color={content} /> : <IconCheck size={24} color={content} />}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  header: { height: HEADER_HEIGHT, flexDirection: "row", alignItems: "center", paddingHorizontal: 8, gap: 4 },
  title: { flex: 1, marginLeft: 4, color: content, fontSize: 17, fontWeight: "600" },
  tabs: { flexDirection: "row", justifyContent: "center", gap: 16 },
  tabsBeside: { position: "absolute", right: 0, height: HEADER_HEIGHT, alignItems: "center" },
  tab: {
    width: 72,
    height: 44,
    alignItems: "center",
    justifyContent: "center",
    borderBottomWidth: 2,
    borderBottomColor: "transparent",
  },
  selectedTab: { borderBottomColor: accent },
  done: {
    position: "absolute",
    right: 16,
    width: 48,
    height: 48,
    borderRadius: 24,
    alignItems: "center",
    justifyContent: "center",
    backgroundColor: EDITOR_COLORS.done,
  },
  disabled: { opacity: DISABLED_OPACITY },
});
