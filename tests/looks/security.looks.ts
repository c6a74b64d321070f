/*
 * Holds three scenes about the secrets of an account: password, PIN and deletion in the first, a
 * backup offered to a new phone in the second, a replaced recovery key in the third. In the last
 * two a first phone prepares the backup, then the page takes over as the primary one. The order
 * matters throughout, because a look depends on what the earlier steps left in the account.
 */
import { button } from "../e2e/steps/account";
import { askToBecomePrimary } from "../e2e/steps/devices";
import { operate } from "../e2e/steps/operator";
import { openBackup, PIN, setPin, settingsRow } from "../e2e/steps/security";
import { scenes } from "./stage/scenes";

scenes("security", async ({ page, backend, signUp, press, control, shoot }) => {
  const anna = await signUp();
  await press(
    "tabs.settings",
    "settings.security.title",
    "security.passwordTitle",
    "security.passwordGetCode",
  );
  await shoot("passwordCode", "security.passwordCodeSent");
  // The code is read only now, because the press on the button above is what has it sent.
  await control("textbox", "common.verificationCode").fill(await backend.latestCode(anna.email));
  await shoot("password", "security.passwordNewHint");

  // The operator's demand brings up the PIN setup without a visit to the settings.
  await operate(page, backend, anna, "Require a PIN");
  await control("textbox", "pin.setup.onboardingTitle").fill(PIN);
  // A repeat that differs from the PIN brings up the mismatch. Both fields are then filled anew,
  // so the scene goes on with a PIN that is set.
  await control("textbox", "pin.setup.repeatTitle").fill("0000");
  await shoot("pinSetup", "pin.setup.mismatch");
  await control("textbox", "pin.setup.onboardingTitle").fill(PIN);
  await control("textbox", "pin.setup.repeatTitle").fill(PIN);

  await press("tabs.settings", "settings.security.title", "deleteAccount.title");
  await shoot("deletion", "deleteAccount.paymentsNote");
  // The box has to be ticked before the next step, which asks for the PIN set above as proof.
  await page.getByRole("checkbox").click();
  await press("security.passwordNext");
  await shoot("deletionProof", "deleteAccount.pinHint");

  await press("security.passwordBack", "common.cancel", "security.pinTitle");
  await shoot("panel", "security.pinForgot");
  await press("security.pinForgot");
  await shoot("pinForgot", "pin.forgotText");
  await press("pin.forgotByEmail", "pin.resetSend");
  await shoot("pinResetCode", "pin.codeHint");

  // The reset is given up at the code, so the account keeps its PIN.
  await press("common.cancel", "common.back", "settings.chats.title");
  await press("backup.screenTitle", "backup.recoveryTitle");
  await shoot("recoveryKey", "backup.recoveryWarn");
});

scenes("backup", async ({ page, backend, bringOn, inEnglish, press, shoot }) => {
  // The phone is split off, and the rest is the person, as the steps below take the two apart.
  const { phone, ...boris } = await bringOn("boris");
  await setPin(phone);
  await openBackup(phone);
  await phone.getByRole("button", { name: "Zuna PIN Set" }).waitFor();
  await phone.getByRole("button", { name: "Back up now" }).click();
  // This text shows that the backup is there; the page must not take over before, or it would have
  // nothing to restore.
  await phone.getByText("Previous backup").waitFor();

  await inEnglish(() => askToBecomePrimary(page, boris));
  await operate(page, backend, boris, "End the wait of the new phone");
  await shoot("offer", "backup.restore.needRecovery");
  // Starting afresh does not use up the backup: the screen shot further down still offers it as
  // the previous one.
  await press("backup.restore.fresh", "backup.restore.freshConfirm");

  await press("tabs.settings", "settings.security.title", "security.pinTitle", "security.pinForgot");
  await shoot("pinForgot", "pin.forgotClosesBackup");
  await press("common.cancel", "common.back", "settings.chats.title", "backup.screenTitle");
  await shoot("screen", "backup.restore.previous");
  await press("backup.recoveryTitle");
  await shoot("recoveryElsewhere", "backup.recoveryElsewhere");
  await press("common.done", "backup.restore.action", "backup.restore.action");
  await shoot("keyEntry", "backup.restore.recoveryHint");
});

scenes("newKey", async ({ page, bringOn, inEnglish, press, shoot }) => {
  const { phone, ...boris } = await bringOn("boris");
  await openBackup(phone);
  // The key is made on the first phone, so that the page has an older one to replace when it backs
  // up.
  await settingsRow(phone, "Recovery key").click();
  await button(phone, "Done").click();
  await inEnglish(() => askToBecomePrimary(page, boris));
  await button(phone, "Move chats").click();
  await page.getByRole("alertdialog").getByRole("button").click();
  await press("pin.setup.later", "tabs.settings", "settings.chats.title", "backup.screenTitle", "backup.now");
  await shoot("window", "backup.recoveryNewTitle");
});
