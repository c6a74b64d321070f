import { test as base, removePhoneBook } from "../tests/e2e/fixture";

/**
 * Its phones keep their storage on disk, as a user's does. Those of the browser tests are private windows, whose
 * files lie in another process's memory: there each page of the database costs a message between the two.
 */
export const test = base.extend({
  newStorage: ({ playwright }, use) => use(() => playwright.chromium.launchPersistentContext("")),
  context: async ({ newStorage }, use) => {
    const context = await newStorage();
    await removePhoneBook(context);
    await use(context);
    await context.close();
  },
});
