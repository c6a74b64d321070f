/*
 * Renders the country row and the number field for entering a phone. The parent owns the number,
 * and each edit goes up through onChange as a region with national digits, then comes back
 * formatted. Only an unfinished calling code is kept locally, because it does not fit into that
 * pair yet. Changing the country by hand goes through the picker screen, while a typed or pasted
 * code changes it in place.
 */
import { type ComponentRef, useEffect, useRef, useState } from "react";
import { getLanguage, t } from "../../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { StyleSheet, Text, TextInput, View } from "../../../foundation/trackedToolkit";
import { useIsFocused } from "../../../platform/navigation";
import { useMainNavigation } from "../../../routes/routes";
import { InlineNotice, ListRow } from "../../../uikit/UiKit";
import type { PanelNotice } from "../flow/panelState";
import { phoneCountries } from "../number/countries";
import {
  applyNumberInput,
  formatNational,
  isUnfinishedCallingCode,
  type TypedNumber,
} from "../number/numberInput";
import { Hint, PageBody } from "./pageParts";
import { noticeKey } from "./panelViews";

interface NumberPageProps {
  /**
   * The national part holds bare digits, and the separators in the field are added only for
   * display.
   */
  number: TypedNumber;
  notice?: PanelNotice;
  isFirstNumber: boolean;
  /**
   * One edit may change the region and the digits together, so both travel in one object.
   */
  onChange(number: TypedNumber): void;
  onSubmit(): void;
}

export function NumberPage({
  number: { region, national },
  notice,
  isFirstNumber,
  onChange,
  onSubmit,
}: NumberPageProps) {
  const navigation = useMainNavigation();
  const { colors } = useTheme();
  const styles = useStyles();
  // The field takes the keyboard again on the way back from the countries.
  const isFocused = useIsFocused();
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  // Without motion the page is back at once, and `autoFocus` only waits for one that is still hidden.
  useEffect(() => {
    // It runs after the first render as well as on each return, and the optional call covers a
    // field that is not mounted.
    if (isFocused) field.current?.focus();
  }, [isFocused]);
  // The list is built once, since an edit renders this page again and the sorting need not be
  // repeated.
  const [countries] = useState(() => phoneCountries(getLanguage()));
  // A calling code that is being typed stays in the field until it is whole. Without that only pasting could
  // move the country, because the plus would vanish at once.
  const [codeSoFar, setCodeSoFar] = useState<string>();
  // If the region is not listed, the row shows its code as the title.
  const country = countries.find((listed) => listed.region === region);
  const placeholder = t("profile.phone.screen.numberPlaceholder");

  function edit(text: string): void {
    // With Russia selected, typing "+4" keeps the region and leaves "+4" in the field. At "+44"
    // the code is whole, so applyNumberInput returns GB with no digits, the field empties and the
    // prefix beside it reads +44.
    const isCodeUnfinished = isUnfinishedCallingCode(text);
    // Undefined hands the field back to the formatted number. If an old code stayed here, it would
    // hide the digits typed later.
    setCodeSoFar(isCodeUnfinished ? text : undefined);
    // The digits are cleared while a code is being typed, so the parent does not hold a number
    // that the field no longer shows. In the other case the current digits go along, because
    // applyNumberInput compares them with the text to notice a deleted separator.
    onChange(isCodeUnfinished ? { region, national: "" } : applyNumberInput(region, text, national));
  }

  return (
    <>
      <View style={styles.rows}>
        <ListRow
          variant="flat"
          dense
          regularTitle
          chevron
          title={country?.name ?? region}
          onPress={() => navigation.navigate("PhoneCountryPicker", { selected: region })}
        />
        <View style={styles.numberRow}>
          <Text style={styles.text}>+{country?.callingCode}</Text>
          <View style={styles.separator} />
          <TextInput
            ref={field}
            accessibilityLabel={placeholder}
            placeholder={placeholder}
            placeholderTextColor={colors.placeholder}
            value={codeSoFar ?? formatNational(region, national)}
            onChangeText={edit}
            onSubmitEditing={onSubmit}
            keyboardType="phone-pad"
            autoComplete="tel"
            returnKeyType="done"
            autoFocus={isFocused}
            style={[styles.text, styles.input]}
          />
        </View>
      </View>
      <PageBody>
        {notice && <InlineNotice text={t(noticeKey(notice))} />}
        {isFirstNumber && <Hint>{t("profile.phone.optionalHint")}</Hint>}
      </PageBody>
    </>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  rows: {
    borderTopWidth: StyleSheet.hairlineWidth,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
  },
  numberRow: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
  },
  separator: { width: 1, height: 24, backgroundColor: colors.border },
  text: { color: colors.ink, fontSize: fontSize.lg },
  input: { flex: 1, minWidth: 0, minHeight: 56, padding: 0 },
}));
