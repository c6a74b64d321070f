import { afterEach, beforeEach, expect, vi } from "vitest";
import type { startBackend } from "../../backend/server";
import type { ChatMessage } from "../../src/chatdata/model/message";
import { uuid } from "../../src/platform/random";
import { startApp } from "../story/phone";
import { startTestBackend, type TestBackend, USERS_GUARDS } from "./backend";
import { signIn, signUp } from "./signIn";

// Whole apps without a screen, wired and started as the shell does it, around the real backend.

export type Messenger = Awaited<ReturnType<typeof launch>>;

/** Generous, since it only runs out when a test fails. */
const PATIENCE_MS = 60_000;

const running = new Map<string, () => void>();

export const soon = <Result>(check: () => Result | Promise<Result>) =>
  vi.waitFor(check, { timeout: PATIENCE_MS, interval: 20 });

/** A new backend for each test of the file. A test fails when an app has logged an error. */
export function backendForMessengers(start?: typeof startBackend): TestBackend {
  const backend = {} as TestBackend;
  const errors: unknown[][] = [];
  vi.setConfig({ testTimeout: 10 * PATIENCE_MS });

  beforeEach(async () => {
    for (const level of ["log", "info", "warn"] as const) vi.spyOn(console, level).mockReturnValue();
    vi.spyOn(console, "error").mockImplementation((...line) => void errors.push(line));
    Object.assign(backend, await startTestBackend({ guards: USERS_GUARDS }, start));
  });
  afterEach(async () => {
    const logged = errors.splice(0);
    for (const kill of running.values()) kill();
    await backend.stop();
    vi.restoreAllMocks();
    expect(logged).toEqual([]);
  });
  return backend;
}

type App = Awaited<ReturnType<typeof startPhone>>;

/** Restores the session, and goes on with what runs for whoever is signed in. */
async function startPhone(backend: TestBackend, name: string) {
  running.get(name)?.();
  const app = await startApp(name, backend.origin);
  // A test says when the history of a moved account comes, since much can happen before.
  vi.spyOn(app.historyTransfer, "startHistoryTransfer").mockReturnValue(() => {});
  const stopServices = app.startAppServices();
  function kill() {
    if (running.get(name) !== kill) return;
    running.delete(name);
    app.testPlatform.kill();
    stopServices();
  }
  running.set(name, kill);
  await soon(() => expect(app.useAuthStore.getState().isInitialized).toBe(true));
  return { ...app, name, kill, auth: app.useAuthStore.getState };
}

/** Gives the few verbs that tests speak in. */
async function launch(app: App) {
  const { id: userId, userName } = app.auth().user!;
  const deviceId = await app.getOrCreateDeviceId();

  const conversation = (chat: string) => app.useChatStore.getState().conversations[chat];
  const peerOf = (chat: string) => conversation(chat)?.peerUserId;
  const rows = (chat: string) => app.chatDbLazy.getRecentMessages(chat, 100_000);
  const messages = async (chat: string) => (await rows(chat)).filter(({ kind }) => kind !== "system");
  const find = (chat: string, body: string): Promise<ChatMessage> =>
    soon(async () => (await messages(chat)).find((row) => row.body === body) ?? expect.fail(`no "${body}"`));

  return {
    ...{ app, userId, userName, deviceId, kill: app.kill, conversation, messages, find },

    write: (chat: string, body: string) => app.sendTextMessage(chat, peerOf(chat), { body }),
    edit: async (chat: string, old: string, body: string) =>
      app.sendEditMessage(chat, peerOf(chat), await find(chat, old), { body }),
    react: async (chat: string, body: string, ...emoji: string[]) =>
      app.sendReaction(chat, peerOf(chat), await find(chat, body), emoji),
    deleteForAll: async (chat: string, body: string) =>
      app.sendDeleteMessage(chat, peerOf(chat), await find(chat, body)),

    bodies: async (chat: string) => (await messages(chat)).map(({ body }) => body),
    systemLines: async (chat: string) =>
      (await rows(chat)).filter(({ kind }) => kind === "system").map(({ body }) => body),

    /** The server is out of reach, and the app knows. */
    async goOffline() {
      app.testPlatform.network.set({ isConnected: false, type: "none" });
      app.testPlatform.network.route(app.getApiBaseUrl(), null);
      await soon(() => expect(app.isConnected()).toBe(false));
    },
    goOnline() {
      app.testPlatform.network.route(app.getApiBaseUrl(), app.getApiBaseUrl());
      app.testPlatform.network.set({ isConnected: true, type: "wifi" });
    },
  };
}

async function whenReady(messenger: Messenger): Promise<Messenger> {
  const { app } = messenger;
  await soon(() =>
    expect([app.useChatStore.getState().e2eeState, app.isConnected()]).toEqual(["this-device", true]),
  );
  await app.catchUp("manual");
  return messenger;
}

/** A new account on a new phone. */
export async function newUser(backend: TestBackend, userName: string): Promise<Messenger> {
  const app = await startPhone(backend, `${userName}-${uuid()}`);
  await signUp(app, backend, userName);
  return whenReady(await launch(app));
}

export async function linkDevice(backend: TestBackend, { userId, userName }: Messenger): Promise<Messenger> {
  const app = await startPhone(backend, `${userName}-${uuid()}`);
  await backend.linkDevice({ userId, deviceId: await app.getOrCreateDeviceId() });
  await signIn(app, userName);
  return whenReady(await launch(app));
}

async function awaitedSwitch({ primarySwitchApi }: App) {
  const { data } = await primarySwitchApi.get();
  return data.type === "primarySwitchPending" ? data : undefined;
}

/**
 * Signs in on a new phone, and signs the old one out once that has been confirmed. Gives the new phone when it has
 * its keys. Every step is repeated until it works, as a user would.
 */
export async function moveAccount(
  backend: TestBackend,
  old: Messenger,
  confirm: (app: App) => Promise<unknown>,
  phone = `${old.userName}-${uuid()}`,
): Promise<Messenger> {
  const { userName } = old;
  const app = await startPhone(backend, phone);
  await soon(() => signIn(app, userName));
  await soon(async () => app.prepareAsNewDevice((await awaitedSwitch(app))!));
  // A confirmation whose answer was lost has completed the switch all the same.
  await soon(async () => (await awaitedSwitch(app)) && confirm(app));
  await old.app.auth().clearAuth({ notifyServer: false });
  old.kill();

  await soon(() => app.refreshAuthorizationNow());
  const messenger = await launch(app);
  return soon(() => whenReady(messenger));
}

/**
 * The old phone leaves its history, which `takeTransferIfAny` brings to the new one. That can be the `phone` of an
 * earlier time.
 */
export function handOverAccount(backend: TestBackend, old: Messenger, phone?: string): Promise<Messenger> {
  const approve = async () => old.app.approveWithTransfer((await awaitedSwitch(old.app))!);
  return moveAccount(backend, old, approve, phone);
}

/** Kills the app, unless it is dead already, and starts it again on what it had stored. */
export async function relaunch(backend: TestBackend, messenger: Messenger): Promise<Messenger> {
  messenger.kill();
  return launch(await startPhone(backend, messenger.app.name));
}

export async function befriend(one: Messenger, other: Messenger): Promise<void> {
  await one.app.contactActions.invite(other.userId);
  await other.app.contactActions.accept(one.userId);
}

/** Makes them contacts, and gives the id of their chat, which both have opened. */
export async function directChat(one: Messenger, other: Messenger): Promise<string> {
  await befriend(one, other);
  await other.app.resolveDirectConversation(one.userId);
  return one.app.resolveDirectConversation(other.userId);
}

/** Gives the id of a group that all of them have heard of. The founder must not know them yet. */
export async function groupChat(founder: Messenger, ...members: Messenger[]): Promise<string> {
  for (const member of members) await befriend(founder, member);
  const ids = members.map(({ userId }) => userId);
  const chat = await founder.app.groupActions.create(uuid(), "Group", ids);
  for (const member of members) {
    await soon(() => expect(member.conversation(chat)?.members).toHaveLength(members.length + 1));
  }
  return chat;
}

/** Waits until each of them has exactly these messages, in this order. */
export async function expectBodies(chat: string, bodies: readonly string[], ...readers: Messenger[]) {
  for (const reader of readers) await soon(async () => expect(await reader.bodies(chat)).toEqual(bodies));
}
