/*
 * Draws a caption between two rules and, beneath it, a row of icon buttons that share the width
 * equally. The loading flag disables the whole row, while a provider's own flag disables just its
 * button. Nothing is remembered here: a press calls that provider's handler.
 */
import type { ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, radius, spacing } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";

export interface ProviderButton {
  /**
   * Serves as the React key, so it must be unique within the list.
   */
  key: string;
  /**
   * Not drawn, only spoken as part of the button's name: "VK ID" becomes "Войти через VK ID" in
   * Russian.
   */
  label: string;
  icon: ReactNode;
  background: string;
  /**
   * Left out, the border is transparent but still 1 wide, so buttons with and without a visible
   * one have the same inner room.
   */
  borderColor?: string;
  disabled?: boolean;
  onPress(): unknown;
}

interface ProviderIconRowProps {
  providers: readonly ProviderButton[];
  caption: string;
  loading?: boolean;
}

/** The buttons that sign in through another service. */
export function ProviderIconRow({ providers, caption, loading = false }: ProviderIconRowProps) {
  const styles = useStyles();
  // Without providers the caption and its rules go too, as they would introduce nothing.
  if (providers.length === 0) return null;
  return (
    <View style={styles.block}>
      <View style={styles.row}>
        <View style={styles.rule} />
        <Text style={styles.caption}>{caption}</Text>
        <View style={styles.rule} />
      </View>
      <View style={styles.row}>
        {providers.map((provider) => (
          <Provider key={provider.key} provider={provider} loading={loading} />
        ))}
      </View>
    </View>
  );
}

function Provider({ provider, loading }: { provider: ProviderButton; loading: boolean }) {
  const styles = useStyles();
  const { label, icon, background, borderColor, onPress } = provider;
  // The comparison turns a missing flag into false, so the accessibility state gets a plain
  // boolean.
  const disabled = loading || provider.disabled === true;
  const face = { backgroundColor: background, borderColor: borderColor ?? "transparent" };
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t("auth.signInVia", { provider: label })}
      accessibilityState={{ busy: loading, disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.button, face, (pressed || disabled) && styles.dimmed]}
    >
      {icon}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  block: { marginTop: spacing.xl, gap: spacing.lg },
  row: { flexDirection: "row", alignItems: "center", gap: spacing.md },
  rule: { flex: 1, height: StyleSheet.hairlineWidth, backgroundColor: colors.divider },
  caption: { color: colors.muted, fontSize: fontSize.sm },
  button: {
    flex: 1,
    height: 52,
    borderWidth: 1,
    borderRadius: radius.lg,
    alignItems: "center",
    justifyContent: "center",
  },
  dimmed: { opacity: 0.55 },
}));
