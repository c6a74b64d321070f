/*
 * Scrolls a page's content in a view that fills its parent, with the bottom inset added inside so
 * that the last row can scroll clear of it.
 */
import type { ReactNode } from "react";
import { spacing } from "../../foundation/theme";
import { ScrollView, StyleSheet } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";

export function SettingsPage({ children }: { children: ReactNode }) {
  const { bottom } = useSafeAreaInsets();
  return (
    <ScrollView style={styles.page} contentContainerStyle={{ paddingBottom: bottom + spacing.xl }}>
      {children}
    </ScrollView>
  );
}

const styles = StyleSheet.create({ page: { flex: 1 } });
