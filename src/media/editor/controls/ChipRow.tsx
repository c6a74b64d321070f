/*
 * Lays its children out in one row that scrolls sideways, and lets them be tapped while the
 * keyboard stays open.
 */
import type { ReactNode } from "react";
import { ScrollView, StyleSheet } from "../../../foundation/trackedToolkit";

export function ChipRow({ children }: { children: ReactNode }) {
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="always"
      style={styles.row}
      contentContainerStyle={styles.chips}
    >
      {children}
    </ScrollView>
  );
}

/**
 * Without flexGrow 0 the scroll view would take up spare height.
 */
const styles = StyleSheet.create({
  row: { flexGrow: 0 },
  chips: { minHeight: 44, alignItems: "center", gap: 8, paddingHorizontal: 16 },
});
