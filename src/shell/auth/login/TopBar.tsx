import { getLanguage, t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, letterSpacing, makeStyles, spacing } from "../../../foundation/theme";
import { Alert, Text, View } from "../../../foundation/trackedToolkit";
import { syncLangpack } from "../../../session/language/langpack";
import { type LanguageChoice, useLanguageStore } from "../../../session/language/languageStore";
import { CapsuleButton } from "../../../uikit/buttons/CapsuleButton";
import { IconGlobe, ThemeToggle } from "../../../uikit/UiKit";

/** The wordmark, and the two settings that one may need before signing in. */
export function TopBar() {
  const styles = useStyles();
  return (
    <View style={styles.bar}>
      <Text accessibilityRole="header" allowFontScaling={false} style={styles.wordmark}>
        Zuna
      </Text>
      <ThemeToggle />
      <CapsuleButton
        Icon={IconGlobe}
        label={getLanguage().toUpperCase()}
        accessibilityLabel={t("settings.language.title")}
        onPress={selectLanguage}
      />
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
  bar: { minHeight: 60, flexDirection: "row", alignItems: "center", gap: spacing.sm },
  wordmark: {
    flex: 1,
    color: colors.brand,
    fontSize: fontSize.xl,
    fontWeight: fontWeight.bold,
    letterSpacing: letterSpacing.tight,
  },
}));
