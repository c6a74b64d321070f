/*
 * Runs messaging steps by calling a harness module inside the browser page. Opening a page yields
 * a handle to that module, released to the test only once the app reports itself ready; the other
 * steps evaluate their calls through it.
 */
import type { JSHandle, Page } from "@playwright/test";
import type { TestBackend } from "../../support/backend";
import { expect, openHarness } from "../fixture";
import { newPerson, signUp } from "./account";

export type Messenger = JSHandle<typeof import("../harness/messaging.harness")>;

async function whenReady(messenger: Messenger): Promise<Messenger> {
  await expect.poll(() => messenger.evaluate((app) => app.isReady()), { timeout: 60_000 }).toBe(true);
  return messenger;
}

/** Starts the app of somebody who is signed in. */
export async function openMessenger(page: Page): Promise<Messenger> {
  return whenReady(await openHarness(page, "messaging"));
}

export async function newMessenger(page: Page, backend: TestBackend, name: string): Promise<Messenger> {
  const messenger: Messenger = await openHarness(page, "messaging");
  // The sign-up needs the page that the harness has opened, and readiness is awaited only after
  // it.
  await signUp(page, backend, newPerson(name));
  return whenReady(messenger);
}

export const userIdOf = (messenger: Messenger) => messenger.evaluate((app) => app.myUserId());

/** Makes them contacts, and gives the id of their chat. */
export async function directChat(one: Messenger, other: Messenger): Promise<string> {
  const [oneId, otherId] = [await userIdOf(one), await userIdOf(other)];
  // The order matters: the invitation must have gone out before the other side accepts it by the
  // inviter's id.
  await one.evaluate((app, id) => app.invite(id), otherId);
  await other.evaluate((app, id) => app.accept(id), oneId);
  return one.evaluate((app, id) => app.resolveDirectConversation(id), otherId);
}

export function write(messenger: Messenger, chat: string, bodies: readonly string[]): Promise<void> {
  // The callback runs in the browser and cannot see the test's variables, so both travel as one
  // argument; `as const` keeps the pair a tuple for its types.
  return messenger.evaluate((app, [chat, bodies]) => app.write(chat, bodies), [chat, bodies] as const);
}

export function storedBodies(messenger: Messenger, chat: string): Promise<string[]> {
  return messenger.evaluate((app, chat) => app.storedBodies(chat), chat);
}
