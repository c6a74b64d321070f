/*
 * The common ground of the code fields: it cleans up typed text, takes the input and draws single
 * boxes. A press anywhere on the boxes goes to the hidden input, whose changes travel to the
 * parent and come back as the children drawn here. What a box contains is left to the caller.
 */
import { type ReactNode, useRef } from "react";
import { makeStyles, radius } from "../../foundation/theme";
import {
  Pressable,
  TextInput,
  type TextInputProps,
  View,
  type ViewStyle,
} from "../../foundation/trackedToolkit";
import type { TextFieldRef } from "./TextField";
import { useRaiseKeyboard } from "./useRaiseKeyboard";

/** A code arrives pasted or auto-filled with blanks and dashes in it. */
export function digitsOf(text: string, length: number): string {
  // Strips before it cuts, so that separators do not use up the length: "123 456-78" with length 6
  // becomes "12345678", then "123456".
  return text.replace(/\D/g, "").slice(0, length);
}

/**
 * `style` is left out because the look of the input is fixed: it has to stay unseen.
 */
interface CodeEntryProps extends Omit<TextInputProps, "style"> {
  autoFocus: boolean;
  disabled?: boolean;
  minHeight: number;
  children: ReactNode;
}

/** Boxes drawn over one unseen input, which holds the value, the focus and the name for screen readers. */
export function CodeEntry({ autoFocus, disabled = false, minHeight, children, ...input }: CodeEntryProps) {
  const styles = useStyles();
  const ref = useRef<TextFieldRef>(null);
  // The same function serves the press and the delayed second try, and does nothing while the
  // entry is disabled.
  const raise = useRaiseKeyboard(ref, { autoFocus, disabled });
  // The spread comes first, so a caller cannot undo the numeric keyboard or the hidden caret. The
  // boxes are hidden from screen readers because the input already speaks for them.
  return (
    <Pressable
      tabIndex={-1}
      // Names the press for analytics; as a label it would be read out twice.
      testID={input.accessibilityLabel ?? undefined}
      disabled={disabled}
      onPress={raise}
      style={[styles.entry, { minHeight }]}
    >
      <View aria-hidden>{children}</View>
      <TextInput
        {...input}
        ref={ref}
        autoFocus={autoFocus && !disabled}
        inputMode="numeric"
        submitBehavior="submit"
        caretHidden
        readOnly={disabled}
        accessibilityState={{ disabled }}
        style={styles.input}
      />
    </Pressable>
  );
}

interface CodeBoxProps {
  highlighted: boolean;
  error?: boolean;
  style: ViewStyle;
  children?: ReactNode;
}

export function CodeBox({ highlighted, error, style, children }: CodeBoxProps) {
  const styles = useStyles();
  // Later styles win, so a box that is both highlighted and faulty gets the error colour.
  return (
    <View style={[styles.box, style, highlighted && styles.highlighted, error && styles.invalid]}>
      {children}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  entry: { alignSelf: "stretch", justifyContent: "center" },
  input: { position: "absolute", width: 1, height: 1, opacity: 0 },
  box: {
    borderWidth: 2,
    borderColor: colors.border,
    borderRadius: radius.md,
    backgroundColor: colors.surfaceMuted,
    alignItems: "center",
    justifyContent: "center",
  },
  highlighted: { borderColor: colors.brand },
  invalid: { borderColor: colors.danger },
}));
