/*
 * Drives the user lookups and the presence store over a scripted HTTP platform and judges them by
 * the requests that go out and by what the stores then hold. Each test installs its answer before
 * it makes a call, since a lookup starts its request at once. `ensureUsers` and `refreshUser`
 * return before their answer arrives, so their effects are polled for. A later `answer` replaces
 * the earlier one for new requests.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import { announceConnection } from "../../foundation/onReturn";
import { type ScriptedAnswer, testPlatform } from "../../platform/testing";
import { beginStay, endStay } from "../../session/account/stay";
import { usePresenceStore } from "./presenceStore";
import { useUserDirectoryStore } from "./userDirectoryStore";
import { ensureUsers, refreshUser } from "./userLookup";
import { usersApi } from "./usersApi";

const presence = usePresenceStore.getState;

/** Answers with a card for every id, unless `failure` is given. */
function serveCards(failure?: ScriptedAnswer): string[][] {
  // One inner array per request. The caller gets this same array and sees it grow as requests
  // arrive, so it can be polled.
  const requests: string[][] = [];
  testPlatform.http.answer(({ url }) => {
    const ids = new URL(url, "http://localhost").searchParams.getAll("id");
    requests.push(ids);
    return failure ?? { status: 200, data: ids.map((id) => ({ id, displayName: id })) };
  });
  return requests;
}

function serveStatus(userId: string, type: string) {
  testPlatform.http.answer(() => ({ status: 200, data: { statuses: [{ userId, status: { type } }] } }));
}

beforeEach(() => testPlatform.reset());
afterEach(() => vi.restoreAllMocks());

it("fetches cards in batches, each id once and in order", async () => {
  const requests = serveCards();
  // 452 entries go in; the empty one and the second "user0" are dropped before the split, which
  // leaves 450 ids in batches of 200, 200 and 50. The lookup of `[""]` adds no fourth request.
  const ids = Array.from({ length: 450 }, (_, n) => `user${n}`);
  const cards = await usersApi.getUsers(["", ...ids, "user0"]);
  expect(cards.map(({ id }) => id)).toEqual(ids);
  expect(await usersApi.getUsers([""])).toEqual([]);
  expect(requests.map((batch) => batch.length)).toEqual([200, 200, 50]);
});

it("asks once for an unknown user for whom there is no card; a refresh asks regardless", async () => {
  // An entry remembered with null for a card still counts as present, so "known" is not requested.
  useUserDirectoryStore.getState().remember("known", null);
  const inVain = serveCards({ status: 200, data: [] });
  ensureUsers(["known", "nobody"]);
  await expect.poll(() => inVain).toEqual([["nobody"]]);

  const requests = serveCards();
  // "nobody" is still in the set of asked ids, because the empty answer was a success. The one
  // request recorded below therefore comes from `refreshUser`, which does not consult that set.
  ensureUsers(["nobody"]);
  refreshUser("nobody");
  await expect.poll(() => useUserDirectoryStore.getState().byId.nobody).toBeDefined();
  expect(requests).toEqual([["nobody"]]);
});

it("asks again for a user who could not be fetched, but not at every render", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const failed = serveCards({ status: 500 });
  ensureUsers(["boris"]);
  // The warning is logged in the failure branch, so waiting for it ensures that the failure has
  // been handled before the second call.
  await expect.poll(() => warn).toHaveBeenCalled();
  ensureUsers(["boris"]);
  expect(failed).toEqual([["boris"]]);

  serveCards();
  // The new connection sets off the waiting retry, which takes "boris" out of the asked ids before
  // it calls `ensureUsers`; otherwise he would be filtered out again.
  announceConnection();
  await expect.poll(() => useUserDirectoryStore.getState().byId.boris).toBeDefined();
});

it("leaves out what cannot be an id, which would spoil the request for the others", async () => {
  const requests = serveCards();
  // The first id exceeds 64 characters and the second, half of a surrogate pair, is not printable
  // ASCII. Both are dropped before the request, so "gleb" travels alone.
  ensureUsers(["x".repeat(2000), "\ud83d", "gleb"]);
  await expect.poll(() => requests).toEqual([["gleb"]]);
});

it("asks again after the next sign-in, which gets no answer that was meant for the last", async () => {
  const directory = useUserDirectoryStore.getState;
  beginStay("me");
  serveCards();
  ensureUsers(["vera"]);
  await expect.poll(() => directory().byId.vera).toBeDefined();
  // The order matters: "late" is requested in the first stay, but answered only once the second
  // has begun.
  const lateAnswer = later<ScriptedAnswer>();
  testPlatform.http.answer(() => lateAnswer.promise);
  ensureUsers(["late"]);

  endStay();
  beginStay("me");
  serveCards();
  lateAnswer.resolve({ status: 200, data: [{ id: "late", displayName: "late" }] });
  // "vera" was fetched in the first stay, yet is requested again, since the asked ids belong to
  // one stay.
  ensureUsers(["vera"]);

  await expect.poll(() => Object.keys(directory().byId)).toEqual(["vera"]);
});

it("keeps the status of a user whom an answer leaves out", async () => {
  serveStatus("anna", "userStatusOnline");
  await presence().refresh(["anna"]);
  const entry = presence().statuses.anna;
  serveStatus("boris", "userStatusRecently");
  await presence().refresh(["anna", "boris"]);
  // `toBe` compares identity: the entry itself must survive, not an equal copy.
  expect(presence().statuses.anna).toBe(entry);
  expect(["anna", "boris", "vera"].map(presence().isOnline)).toEqual([true, false, false]);
});

it("drops statuses that arrive after a sign-out", async () => {
  serveStatus("anna", "userStatusOnline");
  // Not awaited here, so that the stay ends while the request is under way.
  const refreshed = presence().refresh(["anna"]);
  endStay();
  await refreshed;
  expect(presence().statuses).toEqual({});
});
