/*
 * Checks how a device is set up after a sign-in, using the app's real wiring against a backend
 * that is new for each test. `start` launches a phone and hands out its stores, and `bootstrapped`
 * waits until the setup is complete and returns its state. The tests then sign out with or without
 * a wipe and sign in again: if the account's data was kept, the contacts step is no longer
 * required, and after a wipe it is. The last test lets another person make changes over the wire
 * and expects the updates service to bring them in.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { startTestBackend, type TestBackend } from "./support/backend";
import { startPhone, stopPhones } from "./support/phone";
import { signIn, signUp } from "./support/signIn";
import { signUp as signUpOnTheWire } from "./support/wireClient";

let backend: TestBackend;

beforeEach(async () => {
  backend = await startTestBackend();
});

afterEach(async () => {
  stopPhones();
  await backend.stop();
});

/** A phone with the app's real wiring, and no screen. */
async function start(name: string) {
  const phone = await startPhone(name, {
    build: { API_BASE_URL: backend.origin },
    // The olm build is configured and the subsystems are wired before the stores are handed out,
    // so the tests get stores that are already connected. The exports are spread into one flat
    // object, where a later module would win over an earlier one with the same name. `files` keeps
    // a key of its own.
    async load() {
      const { configureOlm } = await import("../src/engine/e2ee/olm/olmBuild");
      configureOlm((await import("../src/platform/olm")).olmBuild);
      (await import("../src/shell/startup/wiring")).wireSubsystems();
      return {
        ...(await import("../src/session/account/bootstrapStore")),
        ...(await import("../src/chatdata/chatData")),
        ...(await import("../src/chats/contacts/contactsStore")),
        ...(await import("../src/engine/updates/updatesService")),
        ...(await import("../src/chatdata/directory/userDirectoryStore")),
        ...(await import("../src/chatdata/files/mediaDirectory")),
        ...(await import("../src/uikit/avatars/avatarFiles")),
        ...(await import("../src/uikit/moods/videoCache")),
        ...(await import("../src/shell/startup/bootstrap/completionMark")),
        files: await import("../src/platform/files"),
      };
    },
  });
  await phone.useUserDirectoryStore.getState().hydrate();
  return phone;
}

type App = Awaited<ReturnType<typeof start>>;

async function bootstrapped(phone: App) {
  await vi.waitFor(
    async () => {
      const { steps } = phone.useBootstrapStore.getState();
      // The list must have exactly nine entries, so adding or removing a bootstrap step means
      // changing this number.
      expect(Object.values(steps).map(({ status }) => status)).toEqual(Array(9).fill("done"));
      // The steps can be done in the store before the mark can be read back, so both are awaited.
      expect(await phone.readCompletionMark()).toBe(1);
    },
    { timeout: 15_000 },
  );
  return phone.useBootstrapStore.getState();
}

it("a first sign-in sets the device up, and a later one finds the account's data again", async () => {
  const first = await start("returning");
  await signUp(first, backend, "annushka");
  expect(await bootstrapped(first)).toMatchObject({
    phase: "ready",
    steps: { contacts: { required: true } },
  });
  expect(first.useChatStore.getState().e2eeState).toBe("this-device");
  // Nobody called boris has signed up on this backend, so finding the portrait later shows that it
  // came from the phone's own data.
  first.useUserDirectoryStore.getState().remember("boris", "portrait");
  await first.auth().clearAuth();

  const second = await start("returning");
  await signIn(second, "annushka");
  expect(await bootstrapped(second)).toMatchObject({ steps: { contacts: { required: false } } });
  expect(second.useUserDirectoryStore.getState().byId.boris).toMatchObject({ avatarId: "portrait" });
});

it("a wiping sign-out leaves nothing of the account, so the next sign-in is a first one", async () => {
  const phone = await start("wiped");
  const userId = await signUp(phone, backend, "annushka");
  await bootstrapped(phone);
  const { kv, credentials } = phone.testPlatform;
  // Takes the names that contain the user id, from the key-value store and the credentials
  // together.
  const itemsOfAccount = () =>
    Object.keys({ ...kv.dump(), ...credentials.dump() }).filter((name) => name.includes(userId));
  // Makes sure that there is something to wipe. Otherwise the empty list expected below would
  // prove nothing.
  expect(itemsOfAccount()).toContainEqual(expect.stringMatching(/^e2ee\./));
  const { cacheDir, exists } = phone.files;
  const files = [
    await phone.mediaPathFor("family", "holiday", "jpg"),
    phone.localCandidateUri("boris", "portrait", "small")!.replace("file://", ""),
    phone.moodVideoPath(cacheDir, "boris", "wink"),
  ];
  for (const path of files) phone.testPlatform.files.put(path, "private");
  expect(await Promise.all(files.map(exists))).toEqual([true, true, true]);

  await phone.auth().clearAuth({ wipeData: true });
  expect(await Promise.all(files.map(exists))).toEqual([false, false, false]);
  expect(itemsOfAccount()).toEqual([]);
  // The phone is not restarted, so the wipe has to reset the state in memory too.
  expect(phone.useChatStore.getState().e2eeState).toBe("unknown");

  await signIn(phone, "annushka");
  expect(await bootstrapped(phone)).toMatchObject({ steps: { contacts: { required: true } } });
});

it("a first sign-in misses no contact and no group that came while it was reading the lists", async () => {
  const phone = await start("busy");
  const userId = await signUp(phone, backend, "annushka");
  // The setup is finished before Boris does anything, so its lists hold neither the contact nor
  // the group.
  await bootstrapped(phone);
  const boris = await signUpOnTheWire(backend, "borisych");
  const asInput = { type: "inputUser", userId } as const;
  await boris.call("contacts.addContact", { id: asInput });
  // The request goes through the bare transport and not the contacts store, which therefore has to
  // learn of Boris from the updates.
  await phone.apiTransport.post("/api/contacts.acceptContact", { id: boris.asInput });
  const { conversationId } = await boris.call("chat.createGroup", {
    randomId: "1",
    title: "Club",
    userIds: [asInput],
  });

  // Updates start only after both changes were made, so the phone has to catch up on them. What
  // `startUpdates` returns is run when the test ends.
  onTestFinished(phone.startUpdates(userId));
  await vi.waitFor(
    () => {
      expect(phone.useContactsStore.getState().contacts).toMatchObject([{ userId: boris.userId }]);
      expect(phone.useChatStore.getState().conversations).toHaveProperty([conversationId]);
    },
    { timeout: 15_000 },
  );
});
