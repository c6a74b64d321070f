/*
 * Draws the recorder's row of buttons: cancel, a round one in the middle that starts or stops, and
 * send. It keeps no state: what the middle button does, and whether it is there at all, comes with
 * the controls, and a press goes straight to the owner's callback.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, KeepRound, spacing, useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { IconClose, type IconComponent, IconSend } from "../../uikit/UiKit";
import type { RecorderControls } from "./videoNoteRules";

interface RecorderBarProps {
  controls: RecorderControls;
  /**
   * Concerns starting alone; a running recording can be stopped whatever this says.
   */
  canStart: boolean;
  sendLabel: string;
  onCancel(): void;
  onStart(): void;
  onStop(): void;
  onSend(): void;
}

/**
 * The middle slot keeps this size even when its button is gone, and the side buttons share the
 * rest equally, so nothing jumps between states.
 */
const RING_SIZE = 76;

export function RecorderBar({ controls, canStart, sendLabel, ...on }: RecorderBarProps) {
  const { bottom } = useSafeAreaInsets();
  const { colors } = useTheme();
  const starts = controls.main === "start";
  const disabled = starts && !canStart;
  return (
    <View style={[styles.bar, { bottom: bottom + spacing.xl }]}>
      <SideButton Icon={IconClose} label={t("videoNote.cancel")} onPress={on.onCancel} />
      <View style={styles.mainSlot}>
        {controls.main && (
          <KeepRound>
            <Pressable
              role="button"
              aria-label={t(starts ? "videoNote.start" : "videoNote.stop")}
              disabled={disabled}
              onPress={starts ? on.onStart : on.onStop}
              style={[styles.ring, disabled && styles.disabled]}
            >
              <View style={[starts ? styles.dot : styles.square, { backgroundColor: colors.danger }]} />
            </Pressable>
          </KeepRound>
        )}
      </View>
      <SideButton Icon={IconSend} label={sendLabel} disabled={!controls.send} onPress={on.onSend} />
    </View>
  );
}

interface SideButtonProps {
  Icon: IconComponent;
  label: string;
  disabled?: boolean;
  onPress(): void;
}

/**
 * The caption is visible text inside the button and so names it for a screen reader; the middle
 * button has no text and needs a label of its own.
 */
function SideButton({ Icon, label, disabled, onPress }: SideButtonProps) {
  return (
    <Pressable
      role="button"
      disabled={disabled}
      onPress={onPress}
      style={[styles.side, disabled && styles.disabled]}
    >
      <Icon color="#fff" size={28} />
      <Text style={styles.caption}>{label}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  bar: { position: "absolute", left: 0, right: 0, flexDirection: "row", alignItems: "center" },
  side: { flex: 1, alignItems: "center", gap: spacing.xs },
  caption: { color: "#fff", fontSize: fontSize.sm },
  disabled: { opacity: 0.35 },
  mainSlot: { width: RING_SIZE, height: RING_SIZE },
  ring: {
    flex: 1,
    alignItems: "center",
    justifyContent: "center",
    borderWidth: 4,
    borderRadius: RING_SIZE / 2,
    borderColor: "#fff",
  },
  dot: { width: 56, height: 56, borderRadius: 28 },
  square: { width: 28, height: 28, borderRadius: 6 },
});
