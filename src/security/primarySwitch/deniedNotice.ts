/*
 * Turns the record of a denied switch into the texts of a notice, chosen by the way the other
 * phone had entered the account. A small inner helper adds the address line to whichever case
 * applies, so a case gives just its two texts and whether to offer a new password. Nothing is
 * fetched or stored here.
 */
import { t } from "../../foundation/i18n/translate";
import { externalProviderTitle } from "../../session/signIn/identityProviders";
import type { PrimarySwitchDenial } from "../../wire/primarySwitch";

export interface DeniedNotice {
  title: string;
  text: string;
  ipLine: string | null;
  offerPassword: boolean;
}

/** Tells what the intruder had, and what the owner should do about it. */
export function deniedNotice({ entry, ipBlock }: PrimarySwitchDenial, email: string | null): DeniedNotice {
  // It is null without a block or without an address in it, and the screen then leaves the row
  // out.
  const ipLine = ipBlock?.ip ? t("primarySwitch.denied.ipLine", { ip: ipBlock.ip }) : null;
  const notice = (title: string, text: string, offerPassword: boolean) => ({
    title,
    text,
    ipLine,
    offerPassword,
  });

  switch (entry.type) {
    case "entryRecovery": {
      // An empty email counts as missing too, so the sentence never has a gap.
      const values = { email: email || t("primarySwitch.denied.yourEmail") };
      return notice(
        t("primarySwitch.denied.recoveryTitle"),
        t("primarySwitch.denied.recoveryText", values),
        true,
      );
    }
    case "entryPassword":
      return notice(t("primarySwitch.denied.passwordTitle"), t("primarySwitch.denied.passwordText"), true);
    case "entryExternal": {
      const values = { provider: externalProviderTitle(entry.provider) };
      return notice(
        t("primarySwitch.denied.externalTitle", values),
        t("primarySwitch.denied.externalText", values),
        false,
      );
    }
    case "entryPhone":
      return notice(t("primarySwitch.denied.phoneTitle"), t("primarySwitch.denied.phoneText"), false);
    // An entry type that this app does not know still gets a notice, with the password offered.
    default:
      return notice(t("primarySwitch.denied.unknownTitle"), t("primarySwitch.denied.unknownText"), true);
  }
}
