// The numbering plans are large. What start-up imports reaches this file only by `import()`.
import { type CountryCode, Metadata } from "libphonenumber-js/max";

export {
  AsYouType,
  type CountryCode,
  getCountries,
  getCountryCallingCode,
  isSupportedCountry,
  parsePhoneNumberFromString,
} from "libphonenumber-js/max";

declare module "libphonenumber-js/max" {
  // The library's types leave this out.
  interface Metadata {
    getCountryCodesForCallingCode(callingCode: string): CountryCode[] | undefined;
  }
}

/** Of the countries that share a calling code, this is the one that is meant when nothing more is known. */
export const mainCountryOf = (callingCode: string): CountryCode | undefined =>
  new Metadata().getCountryCodesForCallingCode(callingCode)?.[0];
