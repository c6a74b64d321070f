import { getLanguage, t } from "../../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  letterSpacing,
  makeStyles,
  radius,
  spacing,
  useTheme,
} from "../../../foundation/theme";
import { Alert, Text, TouchableOpacity, View } from "../../../foundation/trackedToolkit";
import { syncLangpack } from "../../../session/language/langpack";
import { type LanguageChoice, useLanguageStore } from "../../../session/language/languageStore";
import { IconGlobe, ThemeToggle } from "../../../uikit/UiKit";

/** The wordmark, and the two settings that one may need before signing in. */
export function TopBar() {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.bar}>
      <Text accessibilityRole="header" style={styles.wordmark}>
        Zuna
      </Text>
      <ThemeToggle />
      <TouchableOpacity
        accessibilityRole="button"
        accessibilityLabel={t("settings.language.title")}
        activeOpacity={0.6}
        hitSlop={8}
        onPress={selectLanguage}
        style={styles.capsule}
      >
        <IconGlobe color={colors.muted} size={16} />
        <Text style={styles.language}>{getLanguage().toUpperCase()}</Text>
      </TouchableOpacity>
    </View>
  );
}

function selectLanguage(): void {
  Alert.alert(t("settings.language.title"), t("settings.language.prompt"), [
    { text: t("settings.language.auto"), onPress: () => chooseLanguage("auto") },
    { text: "Русский", onPress: () => chooseLanguage("ru") },
    { text: "English", onPress: () => chooseLanguage("en") },
    { text: t("common.cancel"), style: "cancel" },
  ]);
}

function chooseLanguage(choice: LanguageChoice): void {
  useLanguageStore.getState().setChoice(choice);
  void syncLangpack(useLanguageStore.getState().resolved, { force: true });
}

const useStyles = makeStyles(({ colors }) => ({
  bar: {
    minHeight: 60,
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.sm,
    marginBottom: spacing.sm,
  },
  wordmark: {
    flex: 1,
    color: colors.brand,
    fontSize: fontSize.xl,
    fontWeight: fontWeight.bold,
    letterSpacing: letterSpacing.tight,
  },
  // A twin of the theme toggle beside it.
  capsule: {
    flexDirection: "row",
    alignItems: "center",
    gap: 6,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
  },
  language: { color: colors.muted, fontSize: fontSize.xs, fontWeight: fontWeight.semibold },
}));
