import { onTestFinished } from "vitest";
import type { ScriptedAnswer, ScriptedRequest } from "../../src/platform/testing";
import type { MethodName } from "../../src/wire/api";
import type { FullUser } from "../../src/wire/records";
import { type PhoneOptions, startPhone, stopPhones } from "./phone";

export const PRIMARY_ORIGIN = "https://api.zuna.test";

type Reply = ScriptedAnswer | Promise<ScriptedAnswer>;

export const ok = (data: unknown = {}, headers?: Record<string, string>): ScriptedAnswer => ({
  status: 200,
  data,
  headers,
});

export const refusal = (status: number, error: string, params: object = {}): ScriptedAnswer => ({
  status,
  data: { error, ...params },
});

/** Something that happens when the test says so: an answer that is held back, a step that takes its time. */
export function later<Value = void>() {
  let resolve!: (value: Value) => void;
  const promise = new Promise<Value>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}

export function fullUser(id: string, changes: Partial<FullUser> = {}): FullUser {
  const card = { id, displayName: id, userName: id, avatarId: null, mood: null };
  return {
    user: { type: "user", ...card, isContact: false, isDeleted: false },
    email: `${id}@zuna.test`,
    phoneNumber: null,
    isEmailVerified: true,
    role: "User",
    calmDowns: null,
    pinRequired: false,
    ...changes,
  };
}

/** A new phone for one test, whose server says what the test tells it to, and else `{}`. */
export async function scriptedPhone<Extra extends object = object>(options: PhoneOptions<Extra> = {}) {
  const build = { API_BASE_URL: PRIMARY_ORIGIN, ...options.build };
  const phone = await startPhone(crypto.randomUUID(), { ...options, build });
  onTestFinished(stopPhones);

  const requests: ScriptedRequest[] = [];
  const scripts = new Map<string, (Reply | ((request: ScriptedRequest) => Reply))[]>();
  phone.testPlatform.http.answer((request) => {
    requests.push(request);
    const replies = scripts.get(request.path) ?? [];
    const reply = (replies.length > 1 ? replies.shift() : replies[0]) ?? ok();
    return typeof reply === "function" ? reply(request) : reply;
  });

  const server = {
    /** The method gets these answers in turn, and the last one from then on. */
    on: (method: MethodName, ...replies: NonNullable<ReturnType<typeof scripts.get>>) =>
      void scripts.set(`/api/${method}`, replies),
    calls: (method: MethodName) => requests.filter(({ path }) => path === `/api/${method}`),
  };
  /** The tokens are "access-" and "refresh-", followed by the id. */
  const signIn = (id = "anna") =>
    phone.auth().setAuth(fullUser(id), `access-${id}`, `refresh-${id}`, { deviceRole: "primary" });
  return { ...phone, server, signIn };
}
