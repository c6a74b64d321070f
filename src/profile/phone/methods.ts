// An option key names one way to prove a number: its method, a colon and its tier, as in "sms:paid".

import {
  METHOD_ORDER,
  type PhoneMethod,
  type PhoneVerificationOption,
  TIER_ORDER,
} from "../../wire/phoneCheck";

export const knownMethods = (names: readonly string[]): PhoneMethod[] =>
  METHOD_ORDER.filter((method) => names.includes(method));

export const firstMethod = (names: readonly string[]): PhoneMethod | null => knownMethods(names)[0] ?? null;

export const optionKey = (method: string, tier: string) => `${method}:${tier}`;

export const methodOf = (key: string): string => key.split(":")[0] ?? key;

export const tierOf = (key: string): string => key.split(":")[1] ?? "free";

/** The same method in the other tier counts as another. */
export const hasOtherMethod = (keys: readonly string[], key: string): boolean =>
  keys.some((other) => other !== key && firstMethod([methodOf(other)]) !== null);

/** The entries that this version knows, one for each key, the free ones first. */
export function knownOptions(options: readonly PhoneVerificationOption[]): PhoneVerificationOption[] {
  return TIER_ORDER.flatMap((tier) =>
    METHOD_ORDER.flatMap(
      (method) => options.find((entry) => entry.method === method && entry.tier === tier) ?? [],
    ),
  );
}

export const optionKeys = (options: readonly PhoneVerificationOption[]): string[] =>
  knownOptions(options).map(({ method, tier }) => optionKey(method, tier));
