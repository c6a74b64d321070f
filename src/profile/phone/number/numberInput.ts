import {
  AsYouType,
  type CountryCode,
  getCountryCallingCode,
  mainCountryOf,
  parsePhoneNumberFromString,
} from "../../../platform/phoneNumbers";
import { digitsOf } from "../formatPhone";

export interface TypedNumber {
  region: CountryCode;
  /** These are the digits without the calling code. */
  national: string;
}

/** Some beginnings of numbers in Samoa and Cape Verde, such as "02", make the library throw. They stay plain digits. */
export function formatNational(region: CountryCode, national: string): string {
  try {
    return national === "" ? "" : new AsYouType(region).input(national);
  } catch {
    return national;
  }
}

/** The result is undefined until the text holds a whole calling code. */
function readInternational(region: CountryCode, text: string): TypedNumber | undefined {
  const formatter = new AsYouType();
  formatter.input(text);
  const callingCode = formatter.getCallingCode();
  if (!callingCode) return undefined;
  const found =
    formatter.getCountry() ??
    (getCountryCallingCode(region) === callingCode ? region : undefined) ??
    parsePhoneNumberFromString(text)?.country ??
    mainCountryOf(callingCode);
  return { region: found ?? region, national: formatter.getNumber()?.nationalNumber ?? "" };
}

export function applyNumberInput(region: CountryCode, text: string, previous: string): TypedNumber {
  const trimmed = text.trim();
  const international = trimmed.startsWith("+") ? readInternational(region, trimmed) : undefined;
  if (international) return international;

  const national = digitsOf(text);
  // Formatting would put a deleted separator straight back, and the backspace key would seem stuck.
  const lostSeparator = national === previous && text.length < formatNational(region, previous).length;
  return { region, national: lostSeparator ? national.slice(0, -1) : national };
}

export function toE164(region: CountryCode, national: string): string | null {
  const number = parsePhoneNumberFromString(national, region);
  return number?.isPossible() ? number.number : null;
}

/** A calling code has three digits at most. */
export function isUnfinishedCallingCode(text: string): boolean {
  if (!/^\+\d{0,2}$/.test(text)) return false;
  const formatter = new AsYouType();
  formatter.input(text);
  return !formatter.getCallingCode();
}
