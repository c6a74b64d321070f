import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { HubConnectionBuilder, LogLevel } from "@microsoft/signalr";
import { afterEach, beforeEach, onTestFinished } from "vitest";
import { methods } from "../../backend/methods/table";
import type { BackendOptions } from "../../backend/settings";
import type { AnswerOf, InputOf, MethodName } from "../../src/wire/api";
import type { Authorization } from "../../src/wire/auth";
import { API_PREFIX, APP_HUB_PATH, HARDWARE_HEADER } from "../../src/wire/constants";
import type { HubMethods, RealtimeEvent, TransportEnvelope } from "../../src/wire/hub";
import type { Update } from "../../src/wire/updates";
import { startTestBackend, type TestBackend } from "./backend";

// People who speak the wire with none of the app's code, for the backend's own tests.

export const PASSWORD = "correct horse";
export const CONSENTS = { acceptTerms: true, acceptPersonalData: true };

/** A new backend for each test of the file. */
export function backendPerTest(options?: Partial<BackendOptions>): TestBackend {
  const backend = {} as TestBackend;
  beforeEach(async () => void Object.assign(backend, await startTestBackend(options)));
  afterEach(() => backend.stop());
  return backend;
}

/** A refused call rejects with an error that has `status` and the members of the body. */
export function apiOf(backend: TestBackend, token?: string, headers?: Record<string, string>) {
  return async <Name extends MethodName>(name: Name, input?: InputOf<Name>): Promise<AnswerOf<Name>> => {
    const url = new URL(API_PREFIX + name, backend.origin);
    const method = methods[name].verb;
    for (const [key, value] of Object.entries(method === "GET" ? (input ?? {}) : {})) {
      for (const item of [value ?? []].flat()) url.searchParams.append(key, String(item));
    }
    const response = await fetch(url, {
      method,
      headers: { authorization: `Bearer ${token}`, connection: "close", ...headers },
      body: method === "POST" ? JSON.stringify(input) : undefined,
    });
    const body = await response.json();
    if (response.ok) return body;
    throw Object.assign(new Error(`${name}: ${body.error}`), body, { status: response.status });
  };
}

/** The calls of a phone that is not signed in yet. Like the app, it tells what hardware it is. */
export const signedOutPhone = (backend: TestBackend, deviceId: string) =>
  apiOf(backend, undefined, { [HARDWARE_HEADER]: `hardware of ${deviceId}` });

/** The code with which a call is refused, or "ok". */
export const refusalOf = (call: Promise<unknown>): Promise<string> =>
  call.then(
    () => "ok",
    ({ error }) => error,
  );

export type Hub = Awaited<ReturnType<typeof connectHub>>;

/** Resolves when the backlog is in. */
async function connectHub({ origin }: TestBackend, token: string) {
  const connection = new HubConnectionBuilder()
    .withUrl(origin + APP_HUB_PATH, { accessTokenFactory: () => token })
    .configureLogging(LogLevel.None)
    .build();
  const heard = { envelopes: [] as TransportEnvelope[], events: [] as RealtimeEvent[], nudges: 0 };
  connection.on("receiveMessage", (envelope) => void heard.envelopes.push(envelope));
  connection.on("realtimeEvent", (event) => void heard.events.push(event));
  connection.on("updatesAvailable", () => void heard.nudges++);
  const drained = new Promise<void>((resolve) => connection.on("drainComplete", resolve));
  const closed = new Promise<unknown>((resolve) => connection.onclose(resolve));
  onTestFinished(() => connection.stop());
  await connection.start();
  await drained;

  const invoke = <Name extends keyof HubMethods>(name: Name, ...args: Parameters<HubMethods[Name]>) =>
    connection.invoke<ReturnType<HubMethods[Name]>>(name, ...args).catch((error: Error) => {
      throw Object.assign(error, JSON.parse(error.message.slice(error.message.indexOf("{"))));
    });
  return {
    invoke,
    closed,
    stop: () => connection.stop(),
    /** All that the server has sent so far: an answer comes behind it. */
    heard: () => invoke("Ping").then(() => heard),
    heardSoFar: heard,
  };
}

const unpadded = (bytes: Buffer) => bytes.toString("base64").replaceAll("=", "");

/** The result has the form of a public key, and is the same for the same name. */
export const keyNamed = (name: string) => unpadded(createHash("sha256").update(name).digest());

/** Makes a bundle that the server accepts, with the identity key of that name and the one-time key "once". */
export function signedKeys(name: string) {
  const { publicKey, privateKey } = generateKeyPairSync("ed25519");
  const signedPrekey = keyNamed("prekey");
  return {
    identityKey: keyNamed(name),
    signingKey: unpadded(Buffer.from(publicKey.export({ format: "jwk" }).x!, "base64url")),
    signedPrekey,
    signedPrekeySignature: unpadded(sign(null, Buffer.from(signedPrekey), privateKey)),
    oneTimeKeys: [{ keyId: "1", key: keyNamed("once") }],
  };
}

export type Person = ReturnType<typeof personOf>;

export function personOf(backend: TestBackend, authorization: Authorization, deviceId: string) {
  const { tokens, user } = authorization;
  const { id: userId, userName } = user.user;
  const call = apiOf(backend, tokens.accessToken);
  let pts = "1";
  return {
    userId,
    userName,
    deviceId,
    tokens,
    call,
    address: { userId, deviceId },
    asInput: { type: "inputUser", userId } as const,
    connect: () => connectHub(backend, tokens.accessToken),

    /** The entries of the log since the last call. */
    async news(): Promise<Update[]> {
      const page = await call("updates.getDifference", { pts, limit: 100 });
      pts = page.state.pts;
      return page.type === "updates.difference" ? page.updates : [];
    },
    publishKeys: (name = deviceId) => call("e2ee.publishKeys", signedKeys(name)),
    /** What another device would encrypt to this one. */
    payload: (encryptedPayload: string) => ({
      userId,
      deviceId,
      identityKey: keyNamed(deviceId),
      encryptedPayload,
    }),
  };
}

export const emailOf = (userName: string) => `${userName}@example.com`;

export async function signUp(
  backend: TestBackend,
  userName: string,
  deviceId = `${userName}-phone`,
): Promise<Person> {
  const email = emailOf(userName);
  const call = signedOutPhone(backend, deviceId);
  const { authHash } = await call("auth.sendCode", { email, purpose: "signUp" });
  const code = await backend.latestCode(email);
  const form = { displayName: userName, userName, password: PASSWORD, deviceId, ...CONSENTS };
  return personOf(backend, await call("auth.signUp", { authHash, code, ...form }), deviceId);
}

export async function signIn(backend: TestBackend, login: string, deviceId: string): Promise<Person> {
  const call = signedOutPhone(backend, deviceId);
  const result = await call("auth.signIn", { login, password: PASSWORD, deviceId });
  if (result.type !== "auth.authorization") throw new Error(`signing in gave ${result.type}`);
  return personOf(backend, result, deviceId);
}

export async function addTablet(backend: TestBackend, { userId, userName }: Person): Promise<Person> {
  const deviceId = `${userName}-tablet`;
  await backend.linkDevice({ userId, deviceId });
  return signIn(backend, userName, deviceId);
}

export async function switchIdSeenBy({ call }: Person): Promise<string> {
  const state = await call("account.getPrimarySwitch");
  if (state.type !== "primarySwitchPending") throw new Error("no switch is open");
  return state.switchId;
}

export async function befriend(one: Person, other: Person): Promise<void> {
  await one.call("contacts.addContact", { id: other.asInput });
  await other.call("contacts.acceptContact", { id: one.asInput });
}

/** Gives the same person with new tokens, as is needed after the server's clock has jumped. */
export async function refreshed(backend: TestBackend, person: Person): Promise<Person> {
  const { refreshToken } = person.tokens;
  const { tokens } = await apiOf(backend)("auth.refreshAuthorization", { refreshToken, proof: null });
  const call = apiOf(backend, tokens.accessToken);
  return {
    ...person,
    tokens: { ...person.tokens, ...tokens },
    call,
    connect: () => connectHub(backend, tokens.accessToken),
  };
}
