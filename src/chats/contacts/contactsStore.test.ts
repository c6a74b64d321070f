/*
 * Checks how the contacts store reads its lists from a scripted server, and how it keeps and
 * restores their snapshot. Each test builds its own signed-in phone, and many hold an answer back
 * with a promise to fix the order in which overlapping reads, sign-outs and database reads finish.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { fullUser, later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";

const entry = (userId: string) => ({ userId, date: "2026-01-01T00:00:00Z" });
const contactsAnswer = (...ids: string[]) =>
  ok({ contacts: ids.map(entry), users: ids.map((id) => fullUser(id).user) });

/**
 * Signs in and scripts default answers: boris is a contact and vera has sent a request. The
 * returned store is the getState function, so each store() call sees the state of that moment.
 */
async function setUp() {
  const phone = await scriptedPhone({
    load: async () => ({
      ...(await import("./contactsStore")),
      ...(await import("../../chatdata/db/handle")),
      ...(await import("../../chatdata/directory/userDirectoryStore")),
    }),
  });
  await phone.signIn();
  phone.server.on("contacts.getContacts", contactsAnswer("boris"));
  phone.server.on("contacts.getRequests", ok({ incoming: [entry("vera")], outgoing: [], users: [] }));
  return { ...phone, db: await phone.chatDbHandle(), store: phone.useContactsStore.getState };
}

// Vitest runs the returned function after each test, which puts console.warn back.
beforeEach(() => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  return () => warn.mockRestore();
});

describe("reading the contacts from the server", () => {
  it("makes one pair of calls for callers that overlap, and knows the names before the rows show", async () => {
    const { server, store, useContactsStore, useUserDirectoryStore } = await setUp();
    const names: unknown[] = [];
    // The name is looked up at the very moment the lists change. If the lists were set before the
    // user cards, undefined would be recorded here.
    useContactsStore.subscribe(({ contacts }) => {
      if (contacts.length > 0) names.push(useUserDirectoryStore.getState().byId.boris?.displayName);
    });

    await Promise.all([store().refresh(), store().refresh()]);

    expect(server.calls("contacts.getContacts")).toHaveLength(1);
    expect(names).toEqual(["boris"]);
    expect(store()).toMatchObject({ incoming: [entry("vera")], everLoaded: true, refreshing: false });
  });

  it("reads once more for the changes that a running read may have missed", async () => {
    const { server, store } = await setUp();
    const old = later<ScriptedAnswer>();
    server.on("contacts.getContacts", old.promise, contactsAnswer("boris", "gleb"));
    // Both later calls find the first read under way, wait for it and then share a single new one.
    // That makes two requests for three callers, and gleb comes from the second.
    const reads = [store().refresh(), store().refreshAfterChange(), store().refreshAfterChange()];

    old.resolve(contactsAnswer("boris"));
    await Promise.all(reads);

    expect(store().contacts).toEqual([entry("boris"), entry("gleb")]);
    expect(server.calls("contacts.getContacts")).toHaveLength(2);
  });

  it("keeps the lists when one of the two calls fails, and can be tried again", async () => {
    const { server, store } = await setUp();
    await store().refresh();
    server.on("contacts.getContacts", contactsAnswer("gleb"));
    // The refusal meets the first read below and the empty lists meet the second.
    server.on("contacts.getRequests", refusal(400, "NO"), ok({ incoming: [], outgoing: [], users: [] }));

    await expect(store().refresh()).rejects.toThrow();
    expect(store()).toMatchObject({ contacts: [entry("boris")], refreshing: false });

    await store().refreshQuietly();
    expect(store().contacts).toEqual([entry("gleb")]);
  });

  it.each([
    ["answer", contactsAnswer("boris")],
    ["failure", refusal(400, "NO")],
  ])("leaves no trace of a late %s after a sign-out", async (_, lateAnswer) => {
    const { server, store, db, CONTACTS_KV_KEY, useUserDirectoryStore, endStay, beginStay } = await setUp();
    // The first answer belongs to the stay that ends, the second to the one that follows it.
    const [first, second] = [later<ScriptedAnswer>(), later<ScriptedAnswer>()];
    server.on("contacts.getContacts", first.promise, second.promise);
    const old = store().refreshQuietly();
    endStay();
    beginStay("anna");
    const current = store().refresh();

    first.resolve(lateAnswer);
    await old;

    // The old read must not clear the flag of the new one, which is still waiting for its answer.
    expect(store()).toMatchObject({ contacts: [], refreshing: true });
    expect(store().refresh()).toBe(current);
    expect(useUserDirectoryStore.getState().byId.boris).toBeUndefined();
    expect(await db.getKv(CONTACTS_KV_KEY)).toBeFalsy();
    second.resolve(contactsAnswer());
    await current;
  });
});

describe("the snapshot", () => {
  it("is there again at the next sign-in", async () => {
    const { store, db, CONTACTS_KV_KEY, endStay, beginStay } = await setUp();
    await store().refresh();
    // The refresh does not wait for the snapshot to be written, so the database has to be polled.
    await expect.poll(() => db.getKv(CONTACTS_KV_KEY)).toContain("boris");
    endStay();
    expect(store()).toMatchObject({ contacts: [], hydrated: false, everLoaded: false });
    beginStay("anna");
    await store().hydrate();
    expect(store()).toMatchObject({ contacts: [entry("boris")], hydrated: true, everLoaded: true });
  });

  // The first text is not JSON and the second lacks the outgoing list. Either way hydration
  // finishes, but everLoaded stays false, so the empty lists are not taken for an answer.
  it.each(["{not json", '{"contacts":[{"userId":"boris"}],"incoming":[]}'])(
    "is not believed as %s",
    async (text) => {
      const { store, db, CONTACTS_KV_KEY } = await setUp();
      await db.setKv(CONTACTS_KV_KEY, text);
      await store().hydrate();
      expect(store()).toMatchObject({ contacts: [], hydrated: true, everLoaded: false });
    },
  );

  it("never replaces what the server said meanwhile", async () => {
    const { store, db } = await setUp();
    const stored = later<string>();
    // The database read starts first and ends last, so the stored list arrives after the server's.
    vi.spyOn(db, "getKv").mockReturnValue(stored.promise);
    const hydration = store().hydrate();
    await store().refresh();

    stored.resolve(JSON.stringify({ contacts: [entry("old")], incoming: [], outgoing: [] }));
    await hydration;

    expect(store().contacts).toEqual([entry("boris")]);
  });
});
