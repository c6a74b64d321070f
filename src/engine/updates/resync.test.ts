/*
 * Plays full resyncs of a phone against scripted server answers and looks at what the chat store
 * holds afterwards. Each test starts its own phone, with two chats already merged for Anna. A list
 * that names only "kept" must remove "gone", so the chat ids tell whether the reconciliation has
 * taken place.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fullUser, later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";

beforeEach(() => void vi.spyOn(console, "warn").mockImplementation(() => undefined));
afterEach(() => void vi.restoreAllMocks());

/**
 * The type "group" matters: after a reconciliation, each listed group is fetched again and has its
 * session reset.
 */
const listed = (id: string) => ({ id, conversationType: "group", createdAt: "2020-01-01T00:00:00.000Z" });
const listOf = (...ids: string[]) => ok({ conversations: ids.map(listed), users: [] });

/** Anna holds the chats "kept" and "gone". */
async function startPhone() {
  const app = await scriptedPhone({
    load: async () => ({
      ...(await import("./resync")),
      ...(await import("./ports")),
      ...(await import("../e2ee/e2ee")),
      ...(await import("../../chatdata/chatData")),
      ...(await import("../../chatdata/db/handle")),
    }),
  });
  const chats = app.useChatStore.getState;
  app.bindSessionPorts({ closeDb: app.closeDb, clearChats: chats().clear });
  async function signInWithChats(userId: string, ...ids: string[]) {
    await app.signIn(userId);
    await chats().hydrate();
    await chats().mergeServerConversations(ids.map(listed));
  }
  await signInWithChats("anna", "kept", "gone");
  app.server.on("users.getFullUser", ok({ fullUser: fullUser("anna") }));
  return { ...app, signInWithChats, chatIds: () => Object.keys(chats().conversations) };
}

it("repeats the conversations alone until they are reconciled", async () => {
  const { resync, finishResync, server, chatIds, closeDb } = await startPhone();
  // The first refusal meets `resync`, the second meets the first `finishResync`, and the list
  // answers the next one. The last `finishResync` finds nothing owed and sends no request, hence
  // three calls in all.
  server.on("chat.getConversations", refusal(500, "INTERNAL"), refusal(500, "INTERNAL"), listOf("kept"));
  await resync();
  // The mark of the owed conversations has to be in the database, not in memory, to be found after
  // this.
  await closeDb();
  await finishResync();
  expect(chatIds()).toEqual(["kept", "gone"]);

  await finishResync();
  await finishResync();
  expect(chatIds()).toEqual(["kept"]);
  expect(server.calls("chat.getConversations")).toHaveLength(3);
  expect(server.calls("users.getFullUser")).toHaveLength(1);
});

it("owes the conversations also when they arrived and could not be written", async () => {
  const { resync, finishResync, server, chatIds, chatWriter } = await startPhone();
  server.on("chat.getConversations", listOf("kept"));
  // The mark is deleted only after the write has succeeded, so this failure leaves it for
  // `finishResync`.
  vi.spyOn(chatWriter, "reconcileServerConversations").mockRejectedValueOnce(new Error("disk full"));
  await resync();
  await finishResync();
  expect(chatIds()).toEqual(["kept"]);
});

it("shuts out whoever has left a group in the gap", async () => {
  const { resync, server, e2ee, useChatStore } = await startPhone();
  const participants = [{ userId: "anna", role: "admin" }];
  server.on("chat.getConversations", listOf("kept"));
  server.on("chat.getConversation", ok({ ...listed("kept"), participants, users: [] }));
  // The members are recorded at the moment of the reset. Looking at the store after the resync
  // would not show whether the group had been fetched before its session was reset.
  const membersAtReset = vi.fn();
  vi.spyOn(e2ee, "resetGroupSession").mockImplementation(async (id) =>
    membersAtReset(id, useChatStore.getState().conversations[id]?.members),
  );
  await resync();
  expect(membersAtReset.mock.calls).toMatchObject([["kept", participants]]);
});

it("drops answers that arrive when another user has signed in", async () => {
  const { resync, server, chatIds, auth, signInWithChats } = await startPhone();
  const [list, profile] = [later<ScriptedAnswer>(), later<ScriptedAnswer>()];
  server.on("chat.getConversations", list.promise);
  server.on("users.getFullUser", profile.promise);
  const resyncing = resync();
  // The list request must be under way before Anna leaves, so that the reconciliation belongs to
  // her stay and not to the next one.
  await vi.waitFor(() => expect(server.calls("chat.getConversations")).toHaveLength(1));

  await auth().clearAuth({ notifyServer: false });
  await signInWithChats("boris", "his");
  // Applied to Boris, this list would delete "his", which it does not name.
  list.resolve(listOf("kept"));
  profile.resolve(ok({ fullUser: fullUser("anna") }));
  await resyncing;
  expect(chatIds()).toEqual(["his"]);
  expect(auth().user?.id).toBe("boris");
});

it("fails with the contacts, which a pending device does not read", async () => {
  const { resync, bindUpdatesPorts, updatesPorts, auth } = await startPhone();
  const refreshPrimarySwitch = vi.fn(async () => undefined);
  bindUpdatesPorts({
    contacts: { ...updatesPorts.contacts, refresh: () => Promise.reject(new Error("offline")) },
    devices: { ...updatesPorts.devices, refreshPrimarySwitch },
  });
  await expect(resync()).rejects.toThrow("offline");

  // The contacts still reject here, so the second resync can succeed only by returning before it
  // reads them.
  auth().applyDeviceRole("pending");
  await resync();
  expect(refreshPrimarySwitch).toHaveBeenCalledOnce();
});
