import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import { type ScriptedAnswer, testPlatform } from "../../platform/testing";
import { beginStay, endStay } from "../../session/account/stay";
import { usePresenceStore } from "./presenceStore";
import { useUserDirectoryStore } from "./userDirectoryStore";
import { ensureUsers, refreshUser } from "./userLookup";
import { usersApi } from "./usersApi";

const presence = usePresenceStore.getState;

/** Answers with a card for every id, unless `failure` is given. */
function serveCards(failure?: ScriptedAnswer): string[][] {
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
  const ids = Array.from({ length: 450 }, (_, n) => `user${n}`);
  const cards = await usersApi.getUsers(["", ...ids, "user0"]);
  expect(cards.map(({ id }) => id)).toEqual(ids);
  expect(await usersApi.getUsers([""])).toEqual([]);
  expect(requests.map((batch) => batch.length)).toEqual([200, 200, 50]);
});

it("asks for an unknown user once, even in vain; a refresh asks regardless", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  useUserDirectoryStore.getState().remember("known", null);
  const failed = serveCards({ status: 500 });
  ensureUsers(["known", "anna"]);
  await vi.waitFor(() =>
    expect(warn).toHaveBeenCalledWith("[userLookup] ensureUsers failed", expect.anything()),
  );

  const answered = serveCards();
  ensureUsers(["anna"]);
  refreshUser("anna");
  await expect.poll(() => useUserDirectoryStore.getState().byId.anna?.displayName).toBe("anna");
  expect([failed, answered]).toEqual([[["anna"]], [["anna"]]]);
});

it("leaves out what cannot be an id, which would spoil the request for the others", async () => {
  const requests = serveCards();
  ensureUsers(["x".repeat(2000), "\ud83d", "gleb"]);
  await expect.poll(() => requests).toEqual([["gleb"]]);
});

it("asks again after the next sign-in, which gets no answer that was meant for the last", async () => {
  const directory = useUserDirectoryStore.getState;
  beginStay("me");
  serveCards();
  ensureUsers(["vera"]);
  await expect.poll(() => directory().byId.vera).toBeDefined();
  const lateAnswer = later<ScriptedAnswer>();
  testPlatform.http.answer(() => lateAnswer.promise);
  ensureUsers(["late"]);

  endStay();
  await directory().clear({ keepDisk: true });
  beginStay("me");
  serveCards();
  lateAnswer.resolve({ status: 200, data: [{ id: "late", displayName: "late" }] });
  ensureUsers(["vera"]);

  await expect.poll(() => Object.keys(directory().byId)).toEqual(["vera"]);
});

it("keeps the status of a user whom an answer leaves out", async () => {
  serveStatus("anna", "userStatusOnline");
  await presence().refresh(["anna"]);
  const entry = presence().statuses.anna;
  serveStatus("boris", "userStatusRecently");
  await presence().refresh(["anna", "boris"]);
  expect(presence().statuses.anna).toBe(entry);
  expect(["anna", "boris", "vera"].map(presence().isOnline)).toEqual([true, false, false]);
});

it("drops statuses that arrive after a sign-out", async () => {
  serveStatus("anna", "userStatusOnline");
  const refreshed = presence().refresh(["anna"]);
  endStay();
  presence().clear();
  await refreshed;
  expect(presence().statuses).toEqual({});
});
