import { createDebts } from "../../session/account/debts";
import { phoneBookApi } from "./phoneBookApi";
import { uploadSwitch, usePhoneBookStore } from "./phoneBookStore";
import { whenPhoneBookUploadEnded } from "./sync";

export const owedWithdrawal = createDebts("owedConsentWithdrawal", async () => {
  await uploadSwitch.read();
  // An upload that ended after the withdrawal would leave the numbers on the server.
  await whenPhoneBookUploadEnded();
  if (!usePhoneBookStore.getState().syncEnabled) await phoneBookApi.revokeConsent();
});

/** Never fails: the server hears of it as soon as it can be reached. */
export function withdrawConsent(): Promise<void> {
  usePhoneBookStore.getState().setSyncEnabled(false);
  return owedWithdrawal.owe(["phoneBook"]);
}
