/*
 * Shows the wordmark with the theme switch and the language button, which work before anybody has
 * signed in. The language button shows the current code in capitals, "ru" as "RU", and opens an
 * alert that serves as the list of choices.
 */
import { getLanguage, t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, letterSpacing, makeStyles, spacing } from "../../../foundation/theme";
import { Alert, Text, View } from "../../../foundation/trackedToolkit";
import { CapsuleButton } from "../../../uikit/buttons/CapsuleButton";
import { IconGlobe, ThemeToggle } from "../../../uikit/UiKit";
import { applyLanguage, LANGUAGE_CHOICES, languageLabel } from "../../settings/appearance/language";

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
        accessibilityLabel={`${t("settings.language.title")}: ${getLanguage().toUpperCase()}`}
        onPress={selectLanguage}
      />
    </View>
  );
}

/**
 * Each language becomes a button of the alert, followed by one for cancelling. That last one has
 * no handler, so it closes the alert and leaves the language as it is.
 */
function selectLanguage(): void {
  Alert.alert(t("settings.language.title"), t("settings.language.prompt"), [
    ...LANGUAGE_CHOICES.map((choice) => ({
      text: languageLabel(choice),
      // The language is applied only on this press; building the list changes nothing.
      onPress: () => applyLanguage(choice),
    })),
    { text: t("common.cancel"), style: "cancel" },
  ]);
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
