import type { ReactNode } from "react";
import { ScrollView, StyleSheet } from "../../../foundation/trackedToolkit";

export function ChipRow({ children }: { children: ReactNode }) {
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="always"
      contentContainerStyle={styles.chips}
    >
      {children}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  chips: { minHeight: 44, alignItems: "center", gap: 8, paddingHorizontal: 16 },
});
