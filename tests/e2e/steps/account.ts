import { randomUUID } from "node:crypto";
import type { Frame, Page } from "@playwright/test";
import type { TestBackend } from "../../support/backend";
import { expect } from "../fixture";

// The steps read the English texts, which is what the tests' browser asks for.

export interface Person {
  name: string;
  userName: string;
  email: string;
  password: string;
}

/** Somebody without an account. The tests of a worker share a backend, so the user name is never the same. */
export function newPerson(name: string): Person {
  const userName = `${name.toLowerCase().replace(/\W/g, "")}_${randomUUID().slice(0, 6)}`;
  return { name, userName, email: `${userName}@example.com`, password: "correct horse" };
}

export const button = (page: Page | Frame, name: string) => page.getByRole("button", { name, exact: true });
export const field = (page: Page | Frame, name: string) => page.getByRole("textbox", { name, exact: true });

/** Loads the app, unless the test has done so. */
async function openApp(page: Page): Promise<void> {
  if (page.url() === "about:blank") await page.goto("/");
}

export async function giveConsents(page: Page): Promise<void> {
  for (const name of [/^I accept/, /^I give my/]) {
    // On the box: the middle of the row may be a link to the document.
    await page.getByRole("checkbox", { name }).click({ position: { x: 10, y: 10 } });
  }
}

/** Waits for the boxes, and so for the mail. The last digit sends the code. */
export async function typeMailedCode(page: Page, backend: TestBackend, email: string): Promise<void> {
  const boxes = field(page, "Verification code");
  await expect(boxes).toBeEditable();
  await boxes.fill(await backend.latestCode(email));
}

/** Fills in the form and the mailed code, and returns the id of the new account. */
export async function submitSignUp(page: Page, backend: TestBackend, person: Person): Promise<string> {
  await openApp(page);
  await page.getByRole("tab", { name: "Sign up" }).click();
  await field(page, "Name").fill(person.name);
  await field(page, "Username").fill(person.userName);
  await field(page, "Email").fill(person.email);
  await field(page, "Password").fill(person.password);
  await giveConsents(page);
  await button(page, "Continue").click();
  const [answer] = await Promise.all([
    page.waitForResponse("**/api/auth.signUp", { timeout: 60_000 }),
    typeMailedCode(page, backend, person.email),
  ]);
  return (await answer.json()).user.user.id;
}

/** Opens an account with the mailed code, and stops on the welcome screen. */
export async function createAccount(page: Page, backend: TestBackend, person: Person): Promise<void> {
  await submitSignUp(page, backend, person);
  await expectWelcome(page);
}

const pinOffer = (page: Page | Frame) => page.getByText("Create a Zuna PIN", { exact: true });

async function putOffPinOffer(page: Page | Frame): Promise<void> {
  await button(page, "Later").click();
  await expect(pinOffer(page)).toHaveCount(0);
}

/** A new account is both greeted and offered a PIN, in either order. An offer that lies on top is put off. */
export async function expectWelcome(page: Page | Frame): Promise<void> {
  // The first start makes the keys and the database, which takes long on a busy machine.
  const greeting = page.getByRole("heading", { name: "Welcome to Zuna", includeHidden: true });
  await expect(greeting).toBeAttached({ timeout: 60_000 });
  await expect(pinOffer(page)).toBeAttached();
  if (await button(page, "Later").isVisible()) await putOffPinOffer(page);
}

export async function closeWelcome(page: Page | Frame): Promise<void> {
  await button(page, "Great, let’s go!").click();
  if ((await pinOffer(page).count()) > 0) await putOffPinOffer(page);
  await button(page, "Settings").click({ trial: true });
}

/** Opens an account, and ends on the main tabs. */
export async function signUp(page: Page, backend: TestBackend, person: Person): Promise<void> {
  await createAccount(page, backend, person);
  await closeWelcome(page);
}

export async function submitSignIn(page: Page, { userName, password }: Person): Promise<void> {
  await openApp(page);
  await field(page, "Login").fill(userName);
  await field(page, "Password").fill(password);
  await button(page, "Sign in").click();
}

/** Ends on the main tabs. */
export async function signIn(page: Page, person: Person): Promise<void> {
  await submitSignIn(page, person);
  await expectSignedIn(page);
}

/** The tabs are there, and nothing lies over them any more. */
export async function expectSignedIn(page: Page): Promise<void> {
  // Whether a PIN is offered depends on the account and on the phone's past, so the offer is put off when it comes.
  const later = button(page, "Later");
  await page.removeLocatorHandler(later);
  await page.addLocatorHandler(
    later,
    async () => {
      // The offer of a backup may cover this one at any moment. It then comes back, and is put off again.
      if (await pinOffer(page).isVisible()) await later.click({ timeout: 2000 }).catch(() => undefined);
    },
    { noWaitAfter: true },
  );
  await button(page, "Settings").click({ trial: true });
}

/** From anywhere on the main tabs. */
export async function openProfile(page: Page): Promise<void> {
  await button(page, "Settings").click();
  await page.getByRole("button", { name: /^Edit profile/ }).click();
  await expect(button(page, "Photo")).toBeVisible();
}

/** From anywhere on the main tabs. Ends on the sign-in form; the chats stay on the phone. */
export async function signOut(page: Page): Promise<void> {
  await openProfile(page);
  await button(page, "Sign out").click();
  await page.getByText("Your chats will stay on this device").click();
  await expect(field(page, "Login")).toBeVisible();
}
