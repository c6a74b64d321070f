/*
 * Checks how much a stranger can write into somebody else's log when one notice an hour is
 * allowed. Mallory acts and alice's news are read, first for acts repeated on mallory's own
 * initiative, then for requests after an hour or after an answer from alice. The last test starts
 * a backend of its own with the usual limits.
 */
import { beforeEach, expect, it, onTestFinished } from "vitest";
import { startTestBackend, USERS_GUARDS } from "../../tests/support/backend";
import { backendPerTest, type Person, refreshed, refusalOf, signUp } from "../../tests/support/wireClient";
import { HOUR_MS } from "../core/time";

const backend = backendPerTest({ guards: { strangerNoticesPerHour: 1 } });
let alice: Person;
let mallory: Person;

beforeEach(async () => {
  [alice, mallory] = await Promise.all([signUp(backend, "alice"), signUp(backend, "mallory")]);
  // Takes what signing up may have left, so that later reads show only what the test caused.
  await alice.news();
});

const add = (by: Person, whom: Person) => by.call("contacts.addContact", { id: whom.asInput });

// Each row names an act, the types that alice may hear of, and one round of it. An empty list
// means that she hears nothing at all.
it.each<[string, string[], (round: number) => Promise<unknown>]>([
  [
    "asking and withdrawing",
    ["requested", "rejected"],
    async () => {
      await add(mallory, alice);
      await mallory.call("contacts.rejectContact", { id: alice.asInput });
    },
  ],
  [
    "asking and blocking",
    ["requested", "deleted"],
    async () => {
      await add(mallory, alice);
      // Blocking drops the pending request, so the next round can ask afresh. It resets the counts
      // of notices to mallory, not of those to alice, which is why later rounds stay silent.
      await mallory.call("contacts.block", { id: alice.asInput });
      await mallory.call("contacts.unblock", { id: alice.asInput });
    },
  ],
  [
    "styling the streak of a chat that the other does not see",
    [],
    async (round) => {
      const { conversationId } = await mallory.call("chat.resolveDirect", { userId: alice.asInput });
      // The style alternates, orbit in round 0 and fire in round 1, so that no round repeats the
      // one before.
      const style = round % 2 ? "fire" : "orbit";
      expect(await refusalOf(mallory.call("chat.updateStreakStyle", { conversationId, style }))).toBe(
        "CONTACT_NOT_FOUND",
      );
    },
  ],
  [
    "opening a chat and deleting it for both",
    [],
    async () => {
      const { conversationId } = await mallory.call("chat.resolveDirect", { userId: alice.asInput });
      await mallory.call("chat.deleteConversation", { conversationId, revoke: true });
    },
  ],
  [
    "opening a chat and changing their own name",
    [],
    async (round) => {
      await mallory.call("chat.resolveDirect", { userId: alice.asInput });
      await mallory.call("account.updateProfile", { displayName: `Mallory ${round}` });
    },
  ],
])("a stranger does not fill the log by %s over and over", async (_, heard, act) => {
  // With a limit of one, the first round uses up the try of each type, and the other four must add
  // nothing.
  for (let round = 0; round < 5; round++) await act(round);
  expect(await alice.news()).toEqual(
    heard.map((type) => ({ type: "updateContact", userId: mallory.userId, action: { type } })),
  );
});

it("is heard again an hour later, and what came without a word can be accepted meanwhile", async () => {
  const withdraw = () => mallory.call("contacts.rejectContact", { id: alice.asInput });
  await add(mallory, alice);
  await withdraw();
  // The windows opened by the first request and its withdrawal last an hour, so both are over
  // after this shift.
  await backend.shiftClock(HOUR_MS);
  [alice, mallory] = [await refreshed(backend, alice), await refreshed(backend, mallory)];
  await add(mallory, alice);
  const page = await alice.call("updates.getDifference", { pts: "1", limit: 100 });
  expect(JSON.stringify(page).match(/"requested"|"rejected"/g)).toEqual([
    '"requested"',
    '"rejected"',
    '"requested"',
  ]);

  // The request after the shift has spent the new hour's try, so the next one reaches alice
  // without a notice. It is still recorded, or accepting it would be refused with
  // CONTACT_NOT_FOUND.
  await withdraw();
  await add(mallory, alice);
  await alice.call("contacts.acceptContact", { id: mallory.asInput });
  const { conversationId } = await mallory.call("chat.resolveDirect", { userId: alice.asInput });
  // Between strangers this call is refused, as the table above shows, so its success proves that
  // the two are contacts.
  await mallory.call("chat.updateStreakStyle", { conversationId, style: "fire" });
});

it.each<[string, (id: Person["asInput"]) => Promise<unknown>]>([
  ["declined", (id) => alice.call("contacts.rejectContact", { id })],
  [
    "accepted and then removed",
    async (id) => {
      await alice.call("contacts.acceptContact", { id });
      // The removal marks only alice's side, so mallory may ask again.
      await alice.call("contacts.deleteContacts", { id: [id] });
    },
  ],
  [
    "blocked for a moment",
    async (id) => {
      await alice.call("contacts.block", { id });
      await alice.call("contacts.unblock", { id });
    },
  ],
])("is heard at once when asking again after having been %s", async (_, answer) => {
  await add(mallory, alice);
  await answer(mallory.asInput);
  // Takes the news of the first request and its answer, so that only the second request is left to
  // be seen.
  await alice.news();
  await add(mallory, alice);
  expect(await alice.news()).toEqual([
    { type: "updateContact", userId: mallory.userId, action: { type: "requested" } },
  ]);
});

it("is heard again at once under the usual limits when an invitation was withdrawn by mistake", async () => {
  // A withdrawal by the asker resets no count, unlike an answer from the other. The second request
  // is heard here only if the usual limits leave a try for it.
  const usual = await startTestBackend({ guards: USERS_GUARDS });
  // Registered before anything can fail, so the extra backend stops even when an expectation does
  // not hold.
  onTestFinished(usual.stop);
  const [annika, bobby] = await Promise.all([signUp(usual, "annika"), signUp(usual, "bobby")]);
  await add(annika, bobby);
  await annika.call("contacts.rejectContact", { id: bobby.asInput });
  await bobby.news();
  await add(annika, bobby);
  expect(await bobby.news()).toMatchObject([{ action: { type: "requested" } }]);
});
