import { type BrowserContext, test as base, type JSHandle, type Page } from "@playwright/test";
import type { testPlatform } from "../../src/platform/testing";
import { startTestBackend, type TestBackend } from "../support/backend";

export { expect } from "@playwright/test";

interface TestFixtures {
  /** A phone with a phone book asks for it after every first sign-in, so only the tests about it have one. */
  hasPhoneBook: boolean;
  /** Makes the context of each new phone. The measurements keep theirs on disk. */
  newStorage(): Promise<BrowserContext>;
  /** Another person's phone: a browser context with storage of its own. */
  newPhone(): Promise<Page>;
  /** What the pages reported. Anything left in here fails the test. */
  problems: string[];
}

/** The browser and the hub's library note every refused call and lost connection; the app lives with both. */
const isNetworkNote = (text: string) =>
  /^(Failed to load resource|WebSocket connection|\[hub\] SignalR: Failed to (complete negotiation|start))/.test(
    text,
  );

function collectProblems(context: BrowserContext, problems: string[]): void {
  context.on("weberror", (error) => problems.push(error.error().stack ?? error.error().message));
  context.on("console", (message) => {
    if (message.type() === "error" && !isNetworkNote(message.text())) problems.push(message.text());
  });
}

/** Runs in the page, before the app. */
export function withoutPhoneBook(): void {
  Object.defineProperty(window, "testPlatform", {
    configurable: true,
    set(value: typeof testPlatform) {
      value.permissions.set("READ_CONTACTS", "unavailable");
      Object.defineProperty(window, "testPlatform", { value, writable: true });
    },
  });
}

/** What a screen reader is told stands on the page for a moment, where a test would find a text twice. */
async function emptySpokenTexts(context: BrowserContext): Promise<void> {
  await context.addInitScript(() => {
    const empty = () => document.querySelector("p.spoken")?.replaceChildren();
    new MutationObserver(empty).observe(document, { childList: true, subtree: true });
  });
}

/** For every page of the context, from its next load on. */
export async function removePhoneBook(context: BrowserContext): Promise<void> {
  await context.addInitScript(withoutPhoneBook);
}

export const test = base.extend<TestFixtures, { backend: TestBackend }>({
  // Every worker has a backend of its own, so a reset or a shifted clock disturbs nobody.
  backend: [
    async ({}, use) => {
      const backend = await startTestBackend({ pages: ".build/tested", buildValues: { PLATFORM_TEST: "1" } });
      await use(backend);
      await backend.stop();
    },
    { scope: "worker" },
  ],
  baseURL: ({ backend }, use) => use(backend.origin),
  hasPhoneBook: [false, { option: true }],
  context: async ({ context, hasPhoneBook }, use) => {
    if (!hasPhoneBook) await removePhoneBook(context);
    await use(context);
  },
  problems: [
    async ({ context }, use) => {
      const problems: string[] = [];
      collectProblems(context, problems);
      await emptySpokenTexts(context);
      await use(problems);
      if (problems.length > 0) throw new Error(`The page reported:\n${problems.join("\n")}`);
    },
    { auto: true },
  ],
  newStorage: ({ browser }, use) => use(() => browser.newContext()),
  newPhone: async ({ newStorage, hasPhoneBook, problems }, use) => {
    const contexts: BrowserContext[] = [];
    await use(async () => {
      const context = await newStorage();
      contexts.push(context);
      if (!hasPhoneBook) await removePhoneBook(context);
      collectProblems(context, problems);
      await emptySpokenTexts(context);
      return context.newPage();
    });
    await Promise.all(contexts.map((context) => context.close()));
  },
});

/** Loads `harness/<name>.harness.ts(x)` and hands out its exports. Opening it again is a restart. */
export async function openHarness<Harness>(page: Page, name: string, query = ""): Promise<JSHandle<Harness>> {
  await page.goto(`/tests/e2e/harness/index.html?load=${name}${query && `&${query}`}`);
  // A function, not a text: the page's policy forbids evaluating one.
  return page.waitForFunction((): Harness => Reflect.get(window, "harness"));
}
