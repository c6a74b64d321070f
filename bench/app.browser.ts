// The app as it is shipped, on a phone with a thousand conversations and a very long one among them.
import { loadavg } from "node:os";
import { openHarness } from "../tests/e2e/fixture";
import type * as FullPhone from "../tests/e2e/harness/fullPhone.harness";
import { newPerson, signUp } from "../tests/e2e/steps/account";
import {
  HISTORY,
  measureChatList,
  measureOpening,
  measureSignedOutStart,
  measureStart,
  measureThreadScroll,
  measureTyping,
} from "./app/measures";
import { test } from "./fixture";
import { report } from "./report";

test("the whole app", async ({ page, backend }) => {
  await page.goto("/");
  // This must come before the sign-up, which ends the signed-out state.
  await measureSignedOutStart(page);

  await signUp(page, backend, newPerson("Anna"));
  const phone = await openHarness<typeof FullPhone>(page, "fullPhone");
  await page.getByTestId("tabBar").waitFor();
  // The history needs a signed-in user, and the app shows it only after its next start, so it is
  // written before the other measurements.
  await phone.evaluate(({ fillHistory }, size) => fillHistory(size), HISTORY);

  await measureStart(page);
  await measureChatList(page);
  await measureOpening(page);
  await measureThreadScroll(page);
  await measureTyping(page);
  // Reported with the results, because a busy machine makes the app look slower than it is.
  report({ what: "load of the machine in the last minute", value: loadavg()[0] ?? 0, unit: "" });
});
