/*
 * Supplies the country list for phone numbers, its search and the choice of a starting region. The
 * list is named and sorted for one language, and the search then filters it without changing the
 * order. A starting region comes from a known number first, then from the device, and last from
 * the fallback.
 */
import { countryNames } from "../../../platform/countryNames";
import {
  type CountryCode,
  getCountries,
  getCountryCallingCode,
  isSupportedCountry,
  parsePhoneNumberFromString,
} from "../../../platform/phoneNumbers";

export const FALLBACK_COUNTRY = "RU";

export interface PhoneCountry {
  region: CountryCode;
  name: string;
  callingCode: string;
}

/** A Russian name may begin with the abbreviation of "island" or "islands", under which nobody looks for it. */
function sortKey(name: string): string {
  // NFD splits a letter from its accent and the next step drops the accent, so "Åland" sorts as
  // "aland", before "albania".
  return name
    .replace(/^о-ва?\s+/i, "")
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase();
}

export function phoneCountries(language: string): PhoneCountry[] {
  const nameOf = countryNames(language);
  // A region without a name in this language is listed under its code.
  return getCountries()
    .map((region) => ({ region, name: nameOf(region) ?? region, callingCode: getCountryCallingCode(region) }))
    .map((country) => ({ country, key: sortKey(country.name) }))
    .sort((a, b) => Number(a.key > b.key) - Number(a.key < b.key))
    .map(({ country }) => country);
}

export function searchPhoneCountries(
  countries: readonly PhoneCountry[],
  typed: string,
): readonly PhoneCountry[] {
  // The plus is dropped because calling codes are stored without it, so "+7" searches for "7".
  const query = typed.trim().toLowerCase().replace(/^\+/, "");
  if (query === "") return countries;
  // Digits match from the start of the code: "4" finds both 44 and 49.
  if (/^\d+$/.test(query)) return countries.filter(({ callingCode }) => callingCode.startsWith(query));
  // English names are searched besides the listed ones, so "germ" finds Germany in a Russian list.
  const englishNameOf = countryNames("en");
  return countries.filter(
    ({ region, name }) =>
      region.toLowerCase() === query ||
      [name, englishNameOf(region)].some((text) => text?.toLowerCase().includes(query)),
  );
}

export function defaultPhoneCountry(country: string | undefined): CountryCode {
  const region = country?.toUpperCase() ?? "";
  return isSupportedCountry(region) ? region : FALLBACK_COUNTRY;
}

export function initialRegion(
  phoneNumber: string | null | undefined,
  deviceCountry: string | undefined,
): CountryCode {
  return parsePhoneNumberFromString(phoneNumber ?? "")?.country ?? defaultPhoneCountry(deviceCountry);
}
