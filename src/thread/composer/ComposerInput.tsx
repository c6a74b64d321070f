/*
 * Draws the text field of the composer with its optional prompt and the one button inside its
 * right edge, and the attach button that stands beside it. It keeps no state: text comes in as a
 * prop and is drawn by MarkdownDraft inside the input, while changes, selection and submit go
 * straight to the callbacks. Which button the slot holds is decided by the caller.
 */
import type { Ref } from "react";
import type { DraftSelection } from "../../content/markdown/formatActions";
import { t } from "../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  lineHeight,
  makeStyles,
  radius,
  spacing,
  useTheme,
  useVariant,
} from "../../foundation/theme";
import { Pressable, Text, useWindowDimensions, View } from "../../foundation/trackedToolkit";
import { StyledTextInput, type StyledTextInputHandle } from "../../platform/styledTextInput";
import { IconAttach, type IconComponent } from "../../uikit/UiKit";
import { PANEL_CONTENT_HEIGHT } from "../frame/ThreadBottomPanel";
import { MarkdownDraft } from "./draft/MarkdownDraft";

/** The one button at the input's right edge. */
export interface Slot {
  Icon: IconComponent;
  label: string;
  /**
   * Draws the icon in the brand colour, as for an open format menu.
   */
  isActive?: boolean;
  onPress(): void;
}

/**
 * All but text, isTyping and slot is handed on to the StyledTextInput as it is, the ref included.
 */
interface ComposerInputProps {
  ref: Ref<StyledTextInputHandle>;
  text: string;
  isTyping: boolean;
  slot?: Slot;
  onChangeText(text: string): void;
  onSelectionChange(selection: DraftSelection): void;
  onSubmit?(): void;
}

/**
 * The look of each theme variant. Without a prompt nothing is drawn before the field, and without
 * brandCursor the colours stay undefined, which leaves them to the input.
 */
const COMPOSER_LOOKS = {
  zuna: { prompt: undefined, brandCursor: false },
  console: { prompt: ">", brandCursor: true },
} as const;

/** Five lines; a longer draft scrolls. */
const MAX_INPUT_HEIGHT = 120;
/** In a low window a draft has fewer lines, and leaves this much to the header, a reply and the tabs of the emoji panel. */
const HEIGHT_AROUND_INPUT = 244;
const ICON_SIZE = 24;

export function ComposerInput({ text, isTyping, slot, ...input }: ComposerInputProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const { prompt, brandCursor } = useVariant(COMPOSER_LOOKS);
  // A window 800 high leaves 556, and the cap of 120 holds. One 340 high leaves 96, which becomes
  // the limit if a panel row is no taller. Below 244 the room is negative, and the row's height
  // keeps the field from vanishing.
  const room = useWindowDimensions().height - HEIGHT_AROUND_INPUT;
  const maxHeight = Math.min(MAX_INPUT_HEIGHT, Math.max(PANEL_CONTENT_HEIGHT, room));
  // A fragment, so that prompt and field become items of the caller's row themselves. The prompt
  // is mere decoration and hidden from screen readers.
  return (
    <>
      {prompt && (
        <View aria-hidden style={styles.prompt}>
          <Text style={styles.promptText}>{prompt}</Text>
        </View>
      )}
      <View style={styles.field}>
        <StyledTextInput
          {...input}
          testID="composer-input"
          placeholder={t("chats.messagePlaceholder")}
          placeholderTextColor={colors.placeholder}
          cursorColor={brandCursor ? colors.brand : undefined}
          selectionColor={brandCursor ? colors.brandHalf : undefined}
          style={[styles.input, { maxHeight }, slot && styles.besideSlot]}
        >
          <MarkdownDraft text={text} isTyping={isTyping} />
        </StyledTextInput>
        {slot && (
          <Pressable
            testID="composer-slot"
            accessibilityRole="button"
            accessibilityLabel={slot.label}
            onPress={slot.onPress}
            style={[styles.button, styles.slot]}
          >
            <slot.Icon color={slot.isActive ? colors.brand : colors.muted} size={ICON_SIZE} />
          </Pressable>
        )}
      </View>
    </>
  );
}

export function AttachButton({ onPress }: { onPress(): void }) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t("chats.attach.open")}
      hitSlop={0}
      onPress={onPress}
      style={[styles.button, styles.attach]}
    >
      <IconAttach color={colors.muted} size={ICON_SIZE} />
    </Pressable>
  );
}

/**
 * besideSlot pads the text by exactly the slot's width, so that no line runs beneath the button;
 * change the two together. The slot is fixed to the bottom and stays at the last line as the field
 * grows. The negative margin of attach draws the field closer to its icon.
 */
const useStyles = makeStyles(({ colors }) => ({
  prompt: { height: PANEL_CONTENT_HEIGHT, justifyContent: "center" },
  promptText: { color: colors.brand, fontSize: fontSize.md, fontWeight: fontWeight.bold },
  field: { flex: 1 },
  input: {
    minHeight: PANEL_CONTENT_HEIGHT,
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.md,
    borderRadius: radius.md,
    backgroundColor: colors.background,
    color: colors.ink,
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
  },
  besideSlot: { paddingRight: PANEL_CONTENT_HEIGHT },
  button: { height: PANEL_CONTENT_HEIGHT, alignItems: "center", justifyContent: "center" },
  slot: { position: "absolute", right: 0, bottom: 0, width: PANEL_CONTENT_HEIGHT },
  attach: { width: 40, marginRight: -spacing.xs },
}));
