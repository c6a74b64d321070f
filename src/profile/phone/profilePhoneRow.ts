/*
 * Chooses the texts of the phone row in the profile from the account's number and the configured
 * methods. A null key means that the text is absent.
 */
import type { TextKey } from "../../foundation/i18n/bundles";
import { firstMethod } from "./methods";

export interface ProfilePhoneRow {
  /** The title of the row that opens the verification. */
  actionKey: TextKey | null;
  hintKey: TextKey | null;
  /** This one stands under the account's number. */
  numberHintKey: TextKey | null;
}

const EMPTY_ROW: ProfilePhoneRow = { actionKey: null, hintKey: null, numberHintKey: null };

export function profilePhoneRow(
  number: string | null | undefined,
  methods: readonly string[],
): ProfilePhoneRow {
  // An empty list and a list of unknown names both count as disabled, and then no action is
  // offered.
  if (firstMethod(methods) === null) {
    return number
      ? { ...EMPTY_ROW, numberHintKey: "profile.phone.disabled" }
      : { ...EMPTY_ROW, hintKey: "profile.phone.disabled" };
  }
  // An empty number is treated like a missing one.
  return number
    ? { ...EMPTY_ROW, actionKey: "profile.changePhone" }
    : { ...EMPTY_ROW, actionKey: "profile.phone.add", hintKey: "profile.phone.optionalHint" };
}
