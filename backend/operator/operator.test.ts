/*
 * Drives the operator's page over HTTP as a browser would. One test covers who may press a button
 * and what that does to the account, the other how typed text appears in the markup.
 */
import { expect, it } from "vitest";
import { apiOf, backendPerTest, signUp } from "../../tests/support/wireClient";

const backend = backendPerTest({ allowedOrigins: ["https://app.example"] });

const press = (url: string, userId: string, headers = {}) =>
  fetch(url, {
    method: "POST",
    headers,
    body: new URLSearchParams({ userId, action: "Make an administrator" }),
  });

it("acts only for its key and its own page, and makes the phone read the account anew", async () => {
  const alice = await signUp(backend, "alice");
  const { pts } = await alice.call("updates.getState");
  const role = async () => (await alice.call("users.getFullUser", { id: alice.asInput })).fullUser.role;
  // No key, a wrong key, and the right key sent from another origin. That the app's origin is in
  // allowedOrigins does not help it here.
  const refused = [
    await press(`${backend.origin}/operator`, alice.userId),
    await press(`${backend.origin}/operator?key=guess`, alice.userId),
    await press(backend.operatorUrl(), alice.userId, { origin: "https://app.example" }),
  ];
  expect([...refused.map(({ status }) => status), await role()]).toEqual([404, 404, 404, "User"]);

  // fetch follows the 303, so the text is that of the page shown afterwards, with the outcome on
  // it.
  const done = await press(backend.operatorUrl(), alice.userId);
  expect([done.redirected, await done.text()]).toEqual([true, expect.stringContaining("Done: Make an")]);
  expect(await role()).toBe("Admin");
  // The pts dates from before the role changed. restartLog makes it useless, so the phone has to
  // load everything again.
  expect((await alice.call("updates.getDifference", { pts, limit: 9 })).type).toBe(
    "updates.differenceTooLong",
  );
});

it("shows the codes, and escapes what users have typed", async () => {
  const email = "<b>@example.com";
  await apiOf(backend)("auth.sendCode", { email, purpose: "signUp" });
  const page = await (await fetch(backend.operatorUrl())).text();
  expect(page).toContain(`<code>${await backend.latestCode(email)}</code><td>&lt;b&gt;@example.com`);
});
