/*
 * Takes the pictures of moving an account between devices, seen from both ends. In the first story
 * the page is the phone in use: it is asked to give way to a stranger, links a tablet, approves a
 * console and comes to the logout question. In the second the page is the new phone, which waits
 * for the old one. The opposite device is played by direct calls to the backend, so each stage can
 * be held still for its picture.
 */
import { expect } from "../e2e/fixture";
import { submitSignIn } from "../e2e/steps/account";
import { openConsole } from "../e2e/steps/devices";
import {
  apiOf,
  keyNamed,
  PASSWORD,
  signIn,
  signUp as signUpOnWire,
  switchIdSeenBy,
} from "../support/wireClient";
import { scenes } from "./stage/scenes";

scenes("devices", async ({ page, backend, signUp, press, control, text, shoot }) => {
  const anna = await signUp();
  const call = apiOf(backend);

  // The stranger signs in with Anna's own username, so this is a second device on her account and
  // not another person.
  const stranger = await signIn(backend, anna.userName, "stranger");
  const registration = { push: null, voipPushToken: null, appVersion: "1.0", pushDiagnostics: null };
  await stranger.call("account.registerDevice", {
    ...registration,
    deviceId: "stranger",
    platform: "Android",
    deviceName: "Handset 9",
  });
  // The request names the switch by the id that the stranger's own session sees, and it comes
  // after the device was registered with a name.
  await stranger.call("account.setPrimarySwitchKey", {
    switchId: await switchIdSeenBy(stranger),
    publicKey: keyNamed("stranger"),
  });
  await shoot("asked", "primarySwitch.safetyHint");
  await press("primarySwitch.deny");
  await page.getByRole("alertdialog").getByRole("button").last().click();
  await shoot("denied", "primarySwitch.denied.passwordTitle");
  await press(
    "primarySwitch.denied.done",
    "tabs.settings",
    "settings.privacy.title",
    "settings.devices.title",
  );

  await press("devices.linkDevice");
  await shoot("code", "deviceLink.intro");
  await press("deviceLink.scan");
  await shoot("scanner", "deviceLink.scanPrompt");
  await press("common.cancel");
  const tablet = {
    deviceId: "tablet",
    kind: "tablet",
    platform: "android",
    deviceName: "Slate 11",
    appVersion: "1.0",
  } as const;
  // The tablet asks for its link without being signed in, and the code it receives is typed in by
  // hand in place of a scan.
  const link = await call("auth.exportLinkToken", { ...tablet, publicKey: keyNamed("tablet") });
  await control("textbox", "deviceLink.codeLabel").fill(link.code);
  await press("deviceLink.continue");
  await shoot("approval", "deviceLink.confirmWarning");
  await press("deviceLink.approve");
  // The tablet keeps asking until the approval has given it tokens; the page goes on waiting for
  // the device meanwhile.
  await expect.poll(() => call("auth.importLinkToken", link)).toHaveProperty("tokens");
  await shoot("linking", "deviceLink.waitingDevice");
  await press("common.back");
  await shoot("list", "devices.linked");

  // The stranger's session belongs to Anna's account, so the role given to that user id is hers,
  // and she can approve a console.
  await backend.control("user", { userId: stranger.userId, role: "Admin" });
  // Only the code is needed from the console, so its tab is closed before the code is typed into
  // the app.
  const { tab, code } = await openConsole(page);
  await tab.close();
  await press("devices.linkDevice");
  await control("textbox", "deviceLink.codeLabel").fill(code);
  await press("deviceLink.continue");
  await shoot("console", "adminLogin.confirmWarning");
  await press("common.cancel");
  await page.getByRole("button", { name: text("devices.logout"), exact: true }).click();
  await shoot("logout", "logout.wipeHint");
});

// Here the account already exists with a PIN, a registered phone and a phone number, and the page
// arrives as the newcomer.
scenes("newDevice", async ({ page, backend, inEnglish, press, shoot }) => {
  const anna = await signUpOnWire(backend, "annette");
  await anna.call("account.setPin", { pin: "2468" });
  await anna.call("account.registerDevice", {
    deviceId: anna.deviceId,
    push: null,
    voipPushToken: null,
    appVersion: "1.0",
    pushDiagnostics: null,
    platform: "Android",
    deviceName: "Handset 8",
  });
  await backend.control("user", { userId: anna.userId, phoneNumber: "+79161234567" });
  await inEnglish(() => submitSignIn(page, { name: "", email: "", userName: "annette", password: PASSWORD }));
  await shoot("waiting", "primarySwitch.timerText");
  const switchId = await switchIdSeenBy(anna);
  // The old phone asks for a place to upload to, and this alone takes the waiting page on to the
  // moving stage; no data is sent.
  await anna.call("account.getTransferUploadUrl", { switchId, size: 1 });
  await shoot("moving", "primarySwitch.movingText");
  // The old phone has fallen silent.
  await backend.shiftClock(10 * 60_000);

  await press("primarySwitch.byPhone");
  // One more sign-in to the same account while the switch is open is what makes it contested.
  await signIn(backend, "annette", "rival");
  await shoot("contested", "primarySwitch.contestedTitle");

  // The window's type knows nothing of testPlatform, so it is read by name.
  await page.evaluate(() => Reflect.get(window, "testPlatform").device.set({ isTablet: true }));
  await press("primarySwitch.recoverByEmail");
  await shoot("tablet", "deviceLink.codeHint");
});
