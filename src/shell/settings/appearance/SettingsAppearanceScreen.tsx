/*
 * Draws the appearance page, where a palette, a mode, the language and the chat wallpaper are
 * picked. Each section reads its current value through a theme hook or a store and writes a press
 * straight back there, so what is selected follows from the stored value and not from a copy kept
 * here. The one piece of local state is whether the language sheet is open.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { spacing, useTheme } from "../../../foundation/theme";
import { THEME_MODES, THEME_PALETTES, useThemeStore } from "../../../foundation/theme/themeStore";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { useLanguageStore } from "../../../session/language/languageStore";
import { SettingsPage } from "../../../uikit/frames/SettingsPage";
import { ChoiceSheet } from "../../../uikit/modals/ChoiceSheet";
import { SettingsRow, SwitchRow } from "../../../uikit/rows/settingsRows";
import { IconChat, IconGlobe, Panel, PanelDivider } from "../../../uikit/UiKit";
import { applyLanguage, LANGUAGE_CHOICES, languageLabel } from "./language";
import { ModeRow } from "./ModeRow";
import { PaletteCard } from "./PaletteCard";

export function SettingsAppearanceScreen() {
  return (
    <SettingsPage>
      <Panel caption={t("settings.theme.palette")}>
        <Palettes />
        <Modes />
      </Panel>
      <Panel>
        <LanguageRow />
        <PanelDivider />
        <WallpaperRow />
      </Panel>
    </SettingsPage>
  );
}

/**
 * The cards come from THEME_PALETTES, so a palette added there gets its card without a change
 * here. The comparison with the current palette is what marks a card as selected.
 */
function Palettes() {
  const { palette: current, scheme, setPalette } = useTheme();
  return (
    <View
      accessibilityRole="radiogroup"
      accessibilityLabel={t("settings.theme.palette")}
      style={styles.cards}
    >
      {THEME_PALETTES.map((palette) => (
        <PaletteCard
          key={palette}
          palette={palette}
          scheme={scheme}
          selected={palette === current}
          onPress={() => setPalette(palette)}
        />
      ))}
    </View>
  );
}

/**
 * Compares with the chosen mode, which the theme keeps apart from the scheme that the palette
 * cards are given.
 */
function Modes() {
  const { mode: current, setMode } = useTheme();
  return (
    <View accessibilityRole="radiogroup" accessibilityLabel={t("settings.theme.title")} style={styles.modes}>
      {THEME_MODES.map((mode) => (
        <ModeRow key={mode} mode={mode} selected={mode === current} onPress={() => setMode(mode)} />
      ))}
    </View>
  );
}

/**
 * The subtitle names the choice, not the language it resolves to: under "auto" it shows the
 * translated label for that option.
 */
function LanguageRow() {
  const current = useLanguageStore((state) => state.choice);
  const [isSheetOpen, setSheetOpen] = useState(false);
  return (
    <>
      <SettingsRow
        Icon={IconGlobe}
        title={t("settings.language.title")}
        subtitle={languageLabel(current)}
        chevron
        onPress={() => setSheetOpen(true)}
      />
      <ChoiceSheet
        visible={isSheetOpen}
        title={t("settings.language.prompt")}
        items={LANGUAGE_CHOICES.map((choice) => ({
          key: choice,
          label: languageLabel(choice),
          Icon: IconGlobe,
          // Stores the choice before the resolved language is read, so the forced pack sync gets
          // the new language; nothing waits for that sync.
          onPress: () => applyLanguage(choice),
        }))}
        onClose={() => setSheetOpen(false)}
      />
    </>
  );
}

/**
 * The store's setter is handed over as it is, so the switch's new boolean is stored unchanged.
 */
function WallpaperRow() {
  const { chatWallpaper, setChatWallpaper } = useThemeStore();
  return (
    <SwitchRow
      Icon={IconChat}
      title={t("settings.wallpaper.title")}
      subtitle={t("settings.wallpaper.subtitle")}
      value={chatWallpaper}
      onValueChange={setChatWallpaper}
    />
  );
}

const styles = StyleSheet.create({
  cards: {
    flexDirection: "row",
    flexWrap: "wrap",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
  },
  modes: { paddingBottom: spacing.sm },
});
