/*
 * Checks that a phone follows the server's log of updates, with the app's own code on Anna's side
 * and a bare wire client on Boris's, both against a real backend. `startAnna` leaves a stored
 * cursor and stopped updates, so a test can arrange the connection, the storage or the app state
 * before it calls `startUpdates`. Boris then makes changes, and `caughtUp` waits until the stored
 * cursor has reached the server's position. Only after that do the checks on titles and messages
 * mean anything.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { startPhone, stopPhones } from "./support/phone";
import { signIn, signUp } from "./support/signIn";
import { backendPerTest, signUp as signUpOnTheWire } from "./support/wireClient";

const ORIGIN = "https://api.zuna.test";

/**
 * The object is empty until a `beforeEach` fills it, so its members can be read only while a test
 * runs.
 */
const backend = backendPerTest();
/**
 * Repeats the check until it stops throwing or rejecting, for 15 seconds at most.
 */
const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000 });
let stopApp: (() => Promise<void>) | undefined;

// Keeps expected complaints out of the output; the spy on `warn` also lets a test wait for a
// certain warning.
beforeEach(() => {
  for (const level of ["info", "warn", "error"] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});
afterEach(async () => {
  await stopApp?.();
  stopPhones();
  vi.restoreAllMocks();
});

/** Anna's phone, with a cursor and the updates stopped, and her contact Boris, who has a group with her. */
async function startAnna() {
  const app = await startPhone(crypto.randomUUID(), {
    build: { API_BASE_URL: ORIGIN },
    load: async () => ({
      hub: await import("../src/engine/hub/appHub"),
      ...(await import("../src/engine/chatApi")),
      ...(await import("../src/engine/updates/cursor")),
      ...(await import("../src/engine/updates/updatesService")),
      ...(await import("../src/chatdata/chatData")),
      ...(await import("../src/chatdata/updates/updatesApi")),
      ...(await import("../src/session/account/signOut")),
      ...(await import("../src/session/config/updateStore")),
    }),
  });
  // Set before the first request, so that the clean-up also works when the sign-up below fails.
  stopApp = () => {
    app.stopUpdates();
    return app.hub.detach("chat");
  };
  // Must come before the sign-up, since the app sends its requests to `ORIGIN`, which leads to
  // this test's backend only from here on.
  app.testPlatform.network.route(ORIGIN, backend.origin);
  const userId = await signUp(app, backend, "annushka");
  const asInput = { type: "inputUser", userId } as const;
  const boris = await signUpOnTheWire(backend, "borisych");
  await boris.call("contacts.addContact", { id: asInput });
  await app.apiTransport.post("/api/contacts.acceptContact", { id: boris.asInput });
  // Saved before the group exists, so its creation lies behind the cursor and is news to the first
  // catch-up.
  await app.saveUpdatesCursor(userId, (await app.updatesApi.getState()).pts);
  const group = { randomId: "1", title: "Club", userIds: [asInput] };
  const { conversationId } = await boris.call("chat.createGroup", group);

  // The getter itself and not its result, so each `chats()` reads the current state.
  const chats = app.useChatStore.getState;
  return {
    ...app,
    userId,
    conversationId,
    chats,
    title: () => chats().conversations[conversationId]?.title,
    borisRenames: (title: string) => boris.call("chat.updateTitle", { conversationId, title }),
    // The target is read once, so await a change before calling this. A change made meanwhile
    // could carry the cursor past the target, and the equality would then never hold.
    async caughtUp() {
      const { pts } = await app.updatesApi.getState();
      await eventually(async () => expect(await app.loadUpdatesCursor(userId)).toBe(pts));
    },
  };
}

it("applies each update once: those that waited, those that are announced, and those behind a cut", async () => {
  const { startUpdates, userId, borisRenames, caughtUp, title, chats, conversationId } = await startAnna();
  await borisRenames("One");
  startUpdates(userId);
  await caughtUp();
  await borisRenames("Two");
  await caughtUp();
  // "One" was waiting before the start and "Two" came over a live connection; "Three" is made
  // after the connection is cut.
  await backend.cutHub();
  await borisRenames("Three");
  await caughtUp();

  expect(title()).toBe("Three");
  // The title would be right even if an update had been applied twice; the list of messages shows
  // a repeated, lost or misplaced one.
  await chats().hydrateConversation(conversationId);
  // A message that has none of the three titles would map to undefined and fail the comparison.
  expect(chats().messages[conversationId]?.map(({ body }) => /One|Two|Three/.exec(body)?.[0])).toEqual([
    "One",
    "Two",
    "Three",
  ]);
});

it("hears of updates on a connection that was up before it started", async () => {
  const { hub, startUpdates, userId, borisRenames, caughtUp, catchUp, title } = await startAnna();
  // Attached without handlers, merely so that the hub is up before the updates start.
  await hub.attach("chat", { events: {} });
  startUpdates(userId);
  // Ends the first pass before the rename, so that only an announcement can bring the news.
  await catchUp("manual");
  await borisRenames("News");
  await caughtUp();
  expect(title()).toBe("News");
});

it("hears of updates on a connection that came up while its cursor could not be read", async () => {
  const { hub, testPlatform, startUpdates, userId, borisRenames, caughtUp, catchUp, title } =
    await startAnna();
  await hub.attach("chat", { events: {} });
  testPlatform.kv.fail(new DOMException("no room", "QuotaExceededError"));
  startUpdates(userId);
  // The warning shows that the start has met the broken storage. Repairing it sooner could let the
  // start succeed, and the case would go untested.
  await eventually(() =>
    expect(console.warn).toHaveBeenCalledWith(expect.stringContaining("Subscribe"), expect.anything()),
  );
  testPlatform.kv.fail(null);
  // No pass may be left running or waiting, since it would find the news without an announcement.
  await catchUp("manual");
  await borisRenames("News");
  await caughtUp();
  expect(title()).toBe("News");
});

it("follows a push and an own change over HTTP in the background, and connects in the foreground", async () => {
  const anna = await startAnna();
  // Set before the start, so that the updates never see the app in the foreground and open no
  // connection.
  anna.testPlatform.appState.set("background");
  anna.startUpdates(anna.userId);
  await anna.catchUp("manual");
  await anna.borisRenames("Pushed");
  await anna.notePushPts("newer");
  // Checked without waiting: the promise of `notePushPts` must not resolve before the update is
  // applied.
  expect(anna.title()).toBe("Pushed");

  // Anna removes herself, so the group has to vanish from her chats, and its title with it.
  await anna.chatApi.deleteParticipants(anna.conversationId, [anna.userId]);
  await anna.caughtUp();
  expect(anna.title()).toBeUndefined();
  // Still no connection, so both changes came over HTTP.
  expect(anna.hub.connection()).toBeNull();

  anna.testPlatform.appState.set("active");
  await eventually(() => expect(anna.hub.isConnected()).toBe(true));
});

it("reads the chats anew after too long a gap, at a later catch-up if it must", async () => {
  const anna = await startAnna();
  // Done before the spy is set, so it cannot use up the single rejection.
  await anna.chats().hydrate();
  await anna.saveUpdatesCursor(anna.userId, "long ago");
  vi.spyOn(anna.chatApi, "getConversations").mockRejectedValueOnce(new Error("offline"));
  anna.testPlatform.appState.set("background");
  anna.startUpdates(anna.userId);
  // The cursor arrives although reading the chats failed, so the cursor alone cannot tell that
  // they are still missing.
  await anna.caughtUp();
  expect(anna.title()).toBeUndefined();

  // The log has nothing new by now; the title appears only if the failed reading was remembered
  // and is repeated.
  await anna.catchUp("push");
  expect(anna.title()).toBe("Club");
});

it("signs a revoked device out, and not again after its next sign-in", async () => {
  const anna = await startAnna();
  const deviceId = await anna.getOrCreateDeviceId();
  const revoked = { type: "updateDevice", deviceId, action: { type: "revoked" } } as const;
  // Taken before the session is ended, so the revocation comes after this position.
  const cursor = await anna.loadUpdatesCursor(anna.userId);
  await backend.control("session", { userId: anna.userId, deviceId, end: "" });
  // The server refuses a revoked session; only a page that was already on its way can tell it.
  const getDifference = vi.spyOn(anna.updatesApi, "getDifference").mockResolvedValueOnce({
    type: "updates.difference",
    updates: [revoked],
    users: [],
    state: { pts: String(cursor) },
    hasMore: false,
  });
  anna.testPlatform.network.route(ORIGIN, null);
  anna.startUpdates(anna.userId);
  await eventually(() => expect(anna.auth().user).toBeNull());
  anna.stopUpdates();
  // Lets the sign-out finish first, so that its clearing cannot run into the new sign-in.
  await anna.whenSignedOut();

  anna.testPlatform.network.route(ORIGIN, backend.origin);
  await signIn(anna, "annushka");
  // Forgets the earlier calls but keeps the spy; its one prepared page is used up, so the real
  // method answers from now on.
  getDifference.mockClear();
  const clearAuth = vi.spyOn(anna.auth(), "clearAuth");
  anna.testPlatform.appState.set("background");
  anna.startUpdates(anna.userId);
  await anna.caughtUp();
  // Going on from the old cursor, the catch-up passes over the time of the revocation, and still
  // must not sign her out.
  expect(getDifference).toHaveBeenCalledWith(cursor, 100);
  expect(clearAuth).not.toHaveBeenCalled();
  expect(anna.auth().user?.id).toBe(anna.userId);
});

it("forces the update gate for good at a page of an unknown type", async () => {
  const anna = await startAnna();
  // `JSON.parse` gives `any`, which lets a type through that the compiler would refuse. Every call
  // gets this page, not just the first.
  vi.spyOn(anna.updatesApi, "getDifference").mockResolvedValue(JSON.parse('{"type":"updates.slice"}'));
  anna.testPlatform.appState.set("background");
  anna.startUpdates(anna.userId);
  await anna.catchUp("manual");
  expect(anna.useUpdateStore.getState().upgradeSignal).toEqual({ storeUrl: "", minBuild: 0, sticky: true });
});
