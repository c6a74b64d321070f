/*
 * Two delays are measured across several browser pages: from the tap on Send to a notification in
 * a hidden page, and from Join until a fourth member receives three voices. In both, a listener
 * planted in the pressing page stores the time of the latest release, code in the receiving page
 * takes the time of the result, and the test subtracts one from the other. Ten runs give ten
 * delays, and their median goes to the report.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "../tests/e2e/fixture";
import { button } from "../tests/e2e/steps/account";
import { expectVoices } from "../tests/e2e/steps/calls";
import { gatherGroup, joinFromBar, ringMembers } from "../tests/e2e/steps/groupCalls";
import { twoInChat } from "../tests/e2e/steps/media";
import { visibilityOf } from "../tests/e2e/steps/notifications";
import { sendMessage } from "../tests/e2e/steps/thread";
import { median, report } from "./report";

const RUNS = 10;

/** Gives the time at which the finger last left the page. All pages here read the same clock. */
async function watchPresses(page: Page): Promise<() => Promise<number>> {
  // The handle keeps this object alive in the page, so one listener serves every run and the
  // returned function reads the newest value.
  const last = await page.evaluateHandle(() => {
    const press = { at: 0 };
    // In the capture phase the listener on the window runs before handlers further down, which
    // could stop the event. Date.now() compares across pages, whereas performance.now() counts
    // from each page's own start.
    addEventListener("pointerup", () => Object.assign(press, { at: Date.now() }), true);
    return press;
  });
  return () => last.evaluate(({ at }) => at);
}

test("from Send to a hidden page's notification", async ({ newPhone, backend }) => {
  const [anna, boris] = [await newPhone(), await newPhone()];
  const visibility = visibilityOf(boris);
  await twoInChat(anna, boris, backend);
  await visibility.hide();
  const pressedAt = await watchPresses(anna);
  const shownAt = await boris.evaluateHandle(() => {
    const times: Record<string, number> = {};
    const { showNotification } = ServiceWorkerRegistration.prototype;
    ServiceWorkerRegistration.prototype.showNotification = async function (title, options) {
      // The time is taken once the browser's promise has resolved, so the delay includes the
      // showing itself.
      await showNotification.call(this, title, options);
      times[options?.body ?? ""] = Date.now();
    };
    return times;
  });

  const delays: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const body = `Message ${run}`;
    // Zero means not shown yet. The page stores the moment itself, so the polling interval adds
    // nothing to the delay.
    const shown = () => shownAt.evaluate((times, body) => times[body] ?? 0, body);
    await sendMessage(anna, body);
    await expect.poll(shown).toBeGreaterThan(0);
    delays.push((await shown()) - (await pressedAt()));
  }
  report({
    what: "From Send to a hidden page's notification",
    value: median(delays),
    unit: "ms",
    limit: 300,
  });
});

/** Runs in the page, and gives the time at which sound has arrived on three open connections. */
async function whenThreeAreHeard(): Promise<number> {
  for (;;) {
    // Connections closed after an earlier run are left out here, so their packets cannot count
    // towards the three.
    const open = watchedMedia.connections.filter(({ connectionState }) => connectionState === "connected");
    const reports = await Promise.all(open.map((connection) => connection.getStats()));
    const voices = reports
      .flatMap((entries) => [...entries.values()])
      .filter(
        ({ type, kind, packetsReceived }) =>
          type === "inbound-rtp" && kind === "audio" && packetsReceived > 0,
      );
    if (voices.length === 3) return Date.now();
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
}

test("a fourth member joins a group call", async ({ newPhone, backend }) => {
  const { anna, boris, vera, gleb } = (await gatherGroup(newPhone, backend, "Hikers")).phones;
  await ringMembers(anna, ["Boris", "Vera"]);
  for (const rung of [boris, vera]) {
    await expect(rung.getByText("Anna is calling")).toBeVisible();
    await button(rung, "Join").last().click();
  }
  await expectVoices(anna, 2);
  const pressedAt = await watchPresses(gleb);

  const delays: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    // The watcher starts before the press, so the arrival of the third voice cannot be missed.
    const [heardAt] = await Promise.all([gleb.evaluate(whenThreeAreHeard), joinFromBar(gleb)]);
    delays.push(heardAt - (await pressedAt()));
    await button(gleb, "End call").click();
    await expect(gleb.getByTestId("group-call")).toBeHidden();
  }
  report({
    what: "From Join until a fourth member hears the other three",
    value: median(delays),
    unit: "ms",
    limit: 1000,
  });
});
