// The rules of all countries' numbers come with this file, so it is only ever loaded by `import()`.

import { yieldIfBusy } from "../../foundation/async/yieldIfBusy";
import type { DeviceContact } from "../../platform/phoneBook";
import { isSupportedCountry, parsePhoneNumberFromString } from "../../platform/phoneNumbers";
import { getDeviceLocale } from "../../session/device/deviceLocale";

export function getDeviceRegion(): string | undefined {
  return getDeviceLocale().country;
}

/** Only a number in international form has a region. */
export function regionOfPhone(text: string | null | undefined): string | undefined {
  return parsePhoneNumberFromString(text ?? "")?.country;
}

/** `region` is that of a number which is written without a country code. */
export function normalizePhoneToE164(text: string, region: string | undefined): string | null {
  const country = region && isSupportedCountry(region) ? region : undefined;
  const parsed = parsePhoneNumberFromString(text.trim(), country);
  return parsed?.isValid() ? parsed.number : null;
}

/** Each valid number of the book once, in the book's order. A large book is read in slices of time. */
export async function distinctNumbers(
  contacts: readonly DeviceContact[],
  ownPhone: string | null | undefined,
): Promise<string[]> {
  const region = regionOfPhone(ownPhone) ?? getDeviceRegion();
  const numbers = new Set<string>();
  for (const text of contacts.flatMap(({ phoneNumbers }) => phoneNumbers)) {
    const number = normalizePhoneToE164(text, region);
    if (number) numbers.add(number);
    await yieldIfBusy();
  }
  return [...numbers];
}
