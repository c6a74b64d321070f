/*
 * Runs the chat engines of two simulated phones against one test backend and checks what reaches
 * the receiving side. Each test begins with setUp, which signs up both users, makes them contacts
 * and starts only Anna's chat, so the test decides when and in which app state Boris's begins.
 * What travels over the connection arrives later and is polled for with soon. The stops gathered
 * by startUser run after each test, before the backend goes down.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { startTestBackend, type TestBackend } from "../../tests/support/backend";
import { aDescriptor } from "../../tests/support/messages";
import { startPhone, stopPhones } from "../../tests/support/phone";
import { signUp } from "../../tests/support/signIn";
import { encodeMediaEnvelope } from "../content/envelope/encode";
import type { MediaDescriptor } from "../content/envelope/payloads";

let backend: TestBackend;
const stops: (() => void)[] = [];

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  vi.spyOn(console, "log").mockImplementation(() => undefined);
  backend = await startTestBackend();
});

afterEach(async () => {
  // Taking everything out with splice leaves the shared array empty, so the next test does not
  // stop these phones again.
  for (const stop of stops.splice(0)) stop();
  stopPhones();
  await backend.stop();
  vi.restoreAllMocks();
});

const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000 });

async function startUser(name: string) {
  const phone = await startPhone(`${name}-${crypto.randomUUID()}`, {
    build: { API_BASE_URL: backend.origin },
    async load() {
      // Olm is configured before chatEngine is imported here, because that module creates its
      // protocol as soon as it is evaluated.
      (await import("./e2ee/olm/olmBuild")).configureOlm((await import("../platform/olm")).olmBuild);
      return {
        ...(await import("./chatEngine")),
        ...(await import("./chatApi")),
        ...(await import("./ports")),
        ...(await import("./hub/appHub")),
        ...(await import("./realtime/subscriptions")),
        ...(await import("./typing/typingStore")),
        ...(await import("../chatdata/chatData")),
      };
    },
  });
  const id = await signUp(phone, backend, name);
  await phone.syncE2eeStatus();
  // Registered even for a chat that is never started: stopChat skips the channel and the listener
  // when nothing is running.
  stops.push(phone.stopChat);
  return { ...phone, id, asInput: { type: "inputUser", userId: id } as const };
}

/** Two contacts. Anna's chat is running, Boris's is not yet. */
async function setUp() {
  const [anna, boris] = [await startUser("annabel"), await startUser("borislav")];
  await anna.apiTransport.post("/api/contacts.addContact", { id: boris.asInput });
  await boris.apiTransport.post("/api/contacts.acceptContact", { id: anna.asInput });
  const chat = (await anna.chatApi.resolveDirect(boris.id)).data.conversationId;
  anna.startChat();
  await anna.fetchConversation(chat);
  return { anna, boris, chat, received: () => boris.useChatStore.getState().messages[chat] ?? [] };
}

it("started in the background, connects when the app is next active and takes what has waited", async () => {
  const { anna, boris, chat, received } = await setUp();
  boris.testPlatform.appState.set("background");
  boris.startChat();
  await anna.sendTextMessage(chat, boris.id, { body: "hello" });
  // Without this check the test would also pass if startChat had connected at once despite the
  // background state.
  expect(boris.isConnected()).toBe(false);

  boris.testPlatform.appState.set("active");
  await soon(() => expect(received()).toMatchObject([{ body: "hello", senderId: anna.id }]));
});

it("watches on connect what was opened before, and after a stop neither shows typing nor sends", async () => {
  const { anna, boris, chat } = await setUp();
  const typing = boris.useTypingStore.getState;
  typing().setWatched(chat);
  boris.startChat();
  // startChat returns before the connection is up, so this topic reaches the server when
  // onConnected calls resubscribeAll.
  boris.conversationSubscription.acquire(chat, "thread");
  await soon(async () => {
    // The signal is repeated on each poll, since one sent before Boris's subscription is in place
    // would not reach him.
    await anna.setTyping(chat, "typing");
    expect(typing().activity).toMatchObject({ userId: anna.id });
  });

  boris.stopChat();
  expect(typing().activity).toBeNull();
  expect(boris.conversationSubscription.current()).toBeUndefined();
  await expect(boris.sendTextMessage(chat, anna.id, { body: "late" })).rejects.toSatisfy(
    boris.isNothingAppended,
  );
});

it("downloads by itself what is small, and of a video only the poster", async () => {
  const { anna, boris, chat, received } = await setUp();
  const [downloadMedia, downloadThumb] = [vi.fn(async () => undefined), vi.fn(async () => undefined)];
  const shouldAutoDownload = ({ mediaKind }: MediaDescriptor) => mediaKind === "photo";
  boris.bindEnginePorts({
    media: { ...boris.enginePorts.media, shouldAutoDownload, downloadMedia, downloadThumb },
  });
  boris.startChat();

  const thumb = { blobId: "poster", iv: "iv", sha256: "hash", size: 1 };
  const sent = {
    photo: aDescriptor("photo"),
    video: aDescriptor("video", { thumb }),
    bare: aDescriptor("video"),
  };
  for (const [msgId, media] of Object.entries(sent)) {
    await anna.sendPreparedEnvelope(chat, boris.id, msgId, encodeMediaEnvelope(chat, msgId, media));
  }
  // Waiting for all three shows that the bare video arrived too. The exact call lists below then
  // prove that it caused no download: the photo goes to downloadMedia, the video with a thumb to
  // downloadThumb.
  await soon(() => expect(received()).toHaveLength(3));
  expect(downloadMedia.mock.calls).toMatchObject([[{ msgId: "photo", mediaState: "missing" }]]);
  expect(downloadThumb.mock.calls).toMatchObject([[{ msgId: "video" }]]);
});
