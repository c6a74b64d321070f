/*
 * Shows a searchable list of countries and hands the chosen region back to the phone verification
 * screen. The full list is built once, the typed query narrows it, and a tap on a row returns
 * through navigation with the region as a route parameter. The screen keeps no choice of its own:
 * the marked row comes from the parameter it was opened with.
 */
import { useMemo, useState } from "react";
import { getLanguage, t } from "../../../foundation/i18n/translate";
import { fontSize, spacing, useTheme } from "../../../foundation/theme";
import { FlatList, StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../../platform/safeArea";
import { useMainNavigation, useRouteParams } from "../../../routes/routes";
import { ListRow, SearchField } from "../../../uikit/UiKit";
import { type PhoneCountry, phoneCountries, searchPhoneCountries } from "./countries";

/** About this many rows fit on a tall phone. */
const FIRST_ROWS = 18;
/** In screens: the visible one and two on either side. */
const WINDOW_SIZE = 5;

export function PhoneCountryPickerScreen() {
  const navigation = useMainNavigation();
  // It only marks a row, and the list is neither scrolled to it nor filtered by it.
  const { selected } = useRouteParams<"PhoneCountryPicker">();
  const { bottom } = useSafeAreaInsets();
  const [query, setQuery] = useState("");
  // Naming and sorting happen in the initializer, so typing costs only a filter pass. The names
  // keep the language that was set when the screen opened.
  const [countries] = useState(() => phoneCountries(getLanguage()));
  const found = useMemo(() => searchPhoneCountries(countries, query), [countries, query]);
  // The merge keeps the other parameters that the verification route already has, and only the
  // country is replaced.
  const pick = (country: string) => navigation.popTo("PhoneVerification", { country }, { merge: true });

  return (
    <View style={styles.screen}>
      <View style={styles.search}>
        <SearchField
          value={query}
          onChangeText={setQuery}
          placeholder={t("profile.phone.screen.countrySearch")}
        />
      </View>
      <FlatList
        data={found}
        keyExtractor={({ region }) => region}
        renderItem={({ item }) => (
          <CountryRow country={item} isSelected={item.region === selected} onPick={pick} />
        )}
        initialNumToRender={FIRST_ROWS}
        windowSize={WINDOW_SIZE}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={{ paddingBottom: bottom }}
      />
    </View>
  );
}

interface CountryRowProps {
  country: PhoneCountry;
  isSelected: boolean;
  /**
   * It receives the region, such as "DE", and not the calling code, because several countries can
   * share one code, as Russia and Kazakhstan share 7.
   */
  onPick(region: string): void;
}

function CountryRow({ country: { region, name, callingCode }, isSelected, onPick }: CountryRowProps) {
  const { colors } = useTheme();
  return (
    <ListRow
      variant="flat"
      dense
      regularTitle
      titleLines={2}
      title={name}
      selected={isSelected}
      right={
        <Text style={[styles.code, { color: isSelected ? colors.brand : colors.muted }]}>+{callingCode}</Text>
      }
      onPress={() => onPick(region)}
    />
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  search: { paddingHorizontal: spacing.lg, paddingVertical: spacing.sm },
  code: { fontSize: fontSize.md },
});
