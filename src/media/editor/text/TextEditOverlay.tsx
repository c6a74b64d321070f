import { t } from "../../../foundation/i18n/translate";
import {
  Pressable,
  StyleSheet,
  Text,
  TextInput,
  type TextStyle,
  View,
  type ViewStyle,
} from "../../../foundation/trackedToolkit";
import { KeepsFocus } from "../../../platform/keepsFocus";
import { EDITOR_COLORS } from "../controls/editorColors";
import type { TextObject } from "../document/editDoc";
import { textPaint } from "./textLayout";
import { TEXT_MAX_LENGTH } from "./textObjects";

/** The field grows with its text. The toolkit's types do not know the property. */
const GROWING = { fieldSizing: "content" } as TextStyle;

/** The tint that a button takes under the mouse would colour the whole screen. */
const NO_HOVER = { backgroundImage: "none" } as ViewStyle;

/** One shadow is too faint to lift black letters off the dark veil. */
const GLOW_RADII = [2, 2, 2, 2, 4, 4];

const glowIn = (color: string) =>
  ({ textShadow: GLOW_RADII.map((radius) => `0 0 ${radius}px ${color}`).join() }) as TextStyle;

export interface TextEditOverlayProps {
  draft: TextObject;
  top: number;
  /** This much of the screen's right and of its bottom stays uncovered, for the toolbar. */
  right: number;
  bottom: number;
  onChange(text: string): void;
  onDone(): void;
}

/** The field hints at the text's colours and alignment; its font shows on the photo alone. */
export function TextEditOverlay({ draft, top, right, bottom, onChange, onDone }: TextEditOverlayProps) {
  const { fill, stroke, plate } = textPaint(draft.style, draft.color);
  const glow = stroke && glowIn(stroke.color);
  return (
    <KeepsFocus>
      <View style={[styles.overlay, { right, bottom }]}>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t("photoEdit.done")}
          onPress={onDone}
          style={[styles.veil, NO_HOVER]}
        />
        <Pressable
          accessibilityRole="button"
          hitSlop={12}
          onPress={onDone}
          style={[styles.done, { marginTop: top + 8 }]}
        >
          <Text style={styles.doneText}>{t("photoEdit.done")}</Text>
        </Pressable>
        <TextInput
          autoFocus
          multiline
          rows={1}
          // The words on the photo do not grow with the phone's type, and here they would break in the middle.
          allowFontScaling={false}
          value={draft.text}
          maxLength={TEXT_MAX_LENGTH}
          accessibilityLabel={t("photoEdit.textPlaceholder")}
          placeholder={t("photoEdit.textPlaceholder")}
          placeholderTextColor="rgba(255,255,255,0.5)"
          selectionColor={EDITOR_COLORS.accent}
          onChangeText={onChange}
          onBlur={onDone}
          style={[
            styles.field,
            GROWING,
            { color: fill, textAlign: draft.align, backgroundColor: plate ?? "transparent" },
            draft.text !== "" && glow,
          ]}
        />
      </View>
    </KeepsFocus>
  );
}

const styles = StyleSheet.create({
  overlay: { position: "absolute", top: 0, left: 0 },
  veil: { position: "absolute", inset: 0, backgroundColor: "rgba(0,0,0,0.55)" },
  // It lies over the header's undo and redo, and hides them.
  done: {
    alignSelf: "flex-end",
    minWidth: 104,
    minHeight: 36,
    paddingHorizontal: 16,
    alignItems: "flex-end",
    justifyContent: "center",
    backgroundColor: EDITOR_COLORS.background,
  },
  doneText: { color: EDITOR_COLORS.accent, fontSize: 17, fontWeight: "600" },
  field: {
    // A bare field would lie under the veil.
    position: "relative",
    flexShrink: 1,
    maxHeight: 220,
    marginTop: 48,
    marginHorizontal: 24,
    padding: 8,
    borderRadius: 10,
    fontSize: 30,
    fontWeight: "700",
    userSelect: "text",
  },
});
