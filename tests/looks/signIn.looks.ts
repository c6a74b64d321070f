/*
 * Covers the ways into the app in four scenes: signing up, recovering a password, signing in, and
 * coming through an outside provider. The first makes its account in the page itself; the others
 * make one over the wire, so the page stays signed out and starts from the login form. Refusals
 * are shot along the way, and the scenes go on from them by closing the alert or by filling the
 * form properly.
 */
import { newPerson } from "../e2e/steps/account";
import { emailOf, PASSWORD, signUp as signUpOnWire } from "../support/wireClient";
import { scenes } from "./stage/scenes";

scenes("signUp", async ({ page, backend, control, press, shoot, text }) => {
  const { name, userName, email, password } = newPerson("Anna");
  await shoot("login", "auth.cantSignIn");
  await control("tab", "auth.tabSignUp").click();
  await shoot("form", "auth.usernameHint");
  // The form is sent while still empty, to have the refusal that asks for consent.
  await press("common.continue");
  await shoot("refused", "auth.consent.required");

  await control("textbox", "auth.nameLabel").fill(name);
  await control("textbox", "auth.usernameLabel").fill(userName);
  await page.getByRole("textbox", { name: "Email" }).fill(email);
  await control("textbox", "auth.passwordLabel").fill(password);
  // The list of boxes is taken at once, without waiting, which works because the form has been on
  // screen since the shot before.
  for (const box of await page.getByRole("checkbox").all()) await box.press("Space");
  await press("common.continue");
  await shoot("code", control("textbox", "common.verificationCode"));
  // The code exists only after the form was accepted, so it is read here and not at the start.
  await control("textbox", "common.verificationCode").fill(await backend.latestCode(email));
  // The offer of a PIN may lie over the greeting.
  const later = control("button", "pin.setup.later");
  // Both the offer and the greeting must be in the page before the check below, because isVisible
  // answers at once and would miss an offer that comes late.
  await page.getByText(text("pin.setup.later"), { exact: true }).waitFor({ state: "attached" });
  // A window over the greeting hides it from the accessibility tree, so the role is looked up
  // among hidden elements too.
  await page
    .getByRole("heading", { name: text("welcome.title"), includeHidden: true })
    .waitFor({ state: "attached" });
  if (await later.isVisible()) await later.click();
  await shoot("welcome", "welcome.title");
});

scenes("recovery", async ({ page, backend, control, press, shoot }) => {
  const anna = await signUpOnWire(backend, "annette");
  // With a PIN on the account the recovery has one more step after the new password, and that is
  // the last look.
  await anna.call("account.setPin", { pin: "2468" });
  await press("auth.cantSignIn");
  await shoot("email", "auth.recovery.emailHint");
  await control("textbox", "auth.recovery.emailLabel").fill(emailOf("annette"));
  await press("auth.recovery.getCode");
  await shoot("code", "auth.recovery.codeSent");
  await control("textbox", "common.verificationCode").fill(await backend.latestCode(emailOf("annette")));
  await shoot("password", "auth.recovery.passwordRepeat");
  await control("textbox", "auth.passwordLabel").fill("battery staple");
  await control("textbox", "auth.recovery.passwordRepeat").fill("battery staple");
  await page.keyboard.press("Enter");
  await shoot("pin", "auth.recovery.pinForgot");
});

scenes("signIn", async ({ page, backend, control, press, shoot }) => {
  const { userId } = await signUpOnWire(backend, "annette");
  // Used twice, with a wrong password and with the right one; fill replaces what the first try
  // left in the fields.
  const signIn = async (password: string) => {
    await control("textbox", "auth.loginLabel").fill("annette");
    await control("textbox", "auth.passwordLabel").fill(password);
    await page.keyboard.press("Enter");
  };
  await signIn("wrong horse");
  await shoot("alert", page.getByRole("alertdialog"));
  await page.keyboard.press("Escape");

  // The block is set between the two tries, so the first alert is about the password alone. Its
  // end lies far ahead, so it holds whenever the scene is run.
  await backend.control("user", {
    userId,
    blocked: { reason: "Spam", blockedUntil: "2999-03-05T12:00:00Z" },
  });
  await signIn(PASSWORD);
  await shoot("blocked", page.getByText("Spam"));
  await page.goBack();

  await press("auth.signInVia");
  // The prompt may have either role, so both are accepted. The name given belongs to no account
  // made in this scene, and the app goes on to choosing a user name.
  await page.getByRole("alertdialog").or(page.getByRole("dialog")).getByRole("textbox").fill("veronica");
  await page.keyboard.press("Enter");
  await shoot("userName", "auth.chooseUsername");
});

scenes("outside", async ({ page, backend, app, press, shoot, text }) => {
  // The button's name is the translated phrase followed by the provider, which keeps the helper
  // free of the language.
  const via = (provider: string) =>
    page.getByRole("button", { name: `${text("auth.signInVia")} ${provider}` }).click();
  await signUpOnWire(backend, "annette");
  await via("Google");
  // The address is that of the account made above, so the app asks for a code to link the two
  // instead of making a new account.
  await page
    .getByRole("alertdialog")
    .or(page.getByRole("dialog"))
    .getByRole("textbox")
    .fill(emailOf("annette"));
  await page.keyboard.press("Enter");
  await shoot("linkCode", "auth.confirmationTitle");
  await press("common.cancel");

  await app.evaluate(({ testPlatform }) => {
    // The error is built inside the app, where the function runs, and its code tells the app that
    // the phone has no account to offer. This comes after the first sign-in, which needed the
    // usual answer.
    const refusal = Object.assign(new Error(), { code: "NO_CREDENTIAL" });
    testPlatform.native.set("GoogleAuth", { login: () => Promise.reject(refusal) });
  });
  await via("Google");
  // The refusal leads to an alert, and its last button goes on in the browser.
  await page.getByRole("alertdialog").getByRole("button").last().click();
  await shoot("browser", "auth.reopenBrowser");
});
