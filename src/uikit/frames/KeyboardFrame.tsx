import { KeyboardAvoidingView, StyleSheet, type ViewProps } from "../../foundation/trackedToolkit";
import { os } from "../../platform/device";

/** Fills its parent and keeps clear of the keyboard. Android resizes the window by itself. */
export function KeyboardFrame({ style, children }: Pick<ViewProps, "style" | "children">) {
  return (
    <KeyboardAvoidingView behavior={os === "ios" ? "padding" : undefined} style={[styles.frame, style]}>
      {children}
    </KeyboardAvoidingView>
  );
}

const styles = StyleSheet.create({ frame: { flex: 1 } });
