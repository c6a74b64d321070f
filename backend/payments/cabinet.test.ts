/*
 * Drives the cabinet by plain HTTP, as a browser would. A test gets an address from the API, posts
 * the form to it, and reads the effect back through the limits and the updates that alice
 * receives. Her news is read once before each test, so that later reads hold only what the test
 * itself caused.
 */
import { beforeEach, expect, it } from "vitest";
import type { Product } from "../../src/wire/payments";
import { backendPerTest, type Person, refreshed, signUp } from "../../tests/support/wireClient";
import { DAY_MS } from "../core/time";

const backend = backendPerTest();
let alice: Person;

beforeEach(async () => {
  alice = await signUp(backend, "alice");
  await alice.news();
});

const addressFor = async (purpose: Product) =>
  (await alice.call("account.exportCabinetToken", { purpose })).url;
/**
 * A followed redirect would hide the 303 and its location, which the first test compares.
 */
const submit = (url: string, form: Record<string, string>) =>
  fetch(url, { method: "POST", body: new URLSearchParams(form), redirect: "manual" });
const limits = () => alice.call("account.getLimits");

it("takes one payment at an address, and leads back to the profile that opened it", async () => {
  const url = await addressFor("streakRestore");
  // The form is posted without a referer, so the profile in the redirect can only come from this
  // earlier view.
  await fetch(url, { headers: { referer: `${backend.origin}/?profile=second` } });
  const form = { action: "pay", sku: "streakRestore" };
  // Both posts race for one visit. Which of them wins is open, hence the sort before comparing.
  const answers = await Promise.all([submit(url, form), submit(url, form)]);

  expect(answers.map(({ status, headers }) => [status, headers.get("location")]).sort()).toEqual([
    [303, "/?link=zuna%3A%2F%2Fpayment&profile=second"],
    [410, null],
  ]);
  expect((await limits()).streakRestores.credits).toBe(1);
  expect(await alice.news()).toEqual([{ type: "updatePayment", product: "streakRestore" }]);
});

it.each([
  ["cancelling", { action: "cancel", sku: "streakRestore" }],
  ["asking for another product", { action: "pay", sku: "premium.12m" }],
])("sells nothing for %s", async (_, form) => {
  const before = await limits();
  await submit(await addressFor("streakRestore"), form);
  expect([await limits(), await alice.news()]).toEqual([before, []]);
});

it("adds a term of premium to the one that runs, and ends premium when it is over", async () => {
  for (const sku of ["premium.1m", "premium.6m"])
    await submit(await addressFor("premium"), { action: "pay", sku });
  const days = (Date.parse((await limits()).premium.validUntil ?? "") - Date.now()) / DAY_MS;
  // Six months alone are at most 184 days, so this bound shows that the second term starts where
  // the first ends. Seven months never exceed 215 days.
  expect(days).toBeGreaterThan(205);
  expect(days).toBeLessThan(216);

  // A session that is not used for months ends, so the time passes in steps.
  for (const day of [80, 160, 216]) {
    await backend.shiftClock(day * DAY_MS);
    alice = await refreshed(backend, alice);
  }
  expect((await limits()).premium).toEqual({ type: "premiumInactive" });
});

it("escapes the name that it shows", async () => {
  await alice.call("account.updateProfile", { displayName: "<script>x</script>" });
  const page = await (await fetch(await addressFor("premium"))).text();
  expect(page).toContain("&lt;script&gt;x");
});
