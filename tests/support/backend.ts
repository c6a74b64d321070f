import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import type { MailedCode } from "../../backend/backend";
import { startBackend } from "../../backend/server";
import { type BackendOptions, DEFAULT_GUARDS, NO_GUARDS } from "../../backend/settings";
import type { Report } from "../../backend/state/report";
import type { DeviceAddress } from "../../src/wire/records";

type Control =
  | "time"
  | "user"
  | "config"
  | "session"
  | "peerSecurity"
  | "adminLogin"
  | "phoneCall"
  | "moderate"
  | "service"
  | "cut"
  | "reset";

/**
 * The limits that users meet, for tests with whole phones. Only the hashes of their passwords cost no time, and a benchmark
 * may write more in a minute than a user in a day.
 */
export const USERS_GUARDS = {
  ...DEFAULT_GUARDS,
  hashCost: NO_GUARDS.hashCost,
  messagesPerHour: NO_GUARDS.messagesPerHour,
};

export interface SentPush {
  id: string;
  at: string;
  data: Record<string, string>;
}

export type TestBackend = Awaited<ReturnType<typeof startTestBackend>>;

/** A backend on a free port, without waits or flood limits unless `options.guards` names some. */
export async function startTestBackend(options: Partial<BackendOptions> = {}, start = startBackend) {
  const dataDir = mkdtempSync(join(tmpdir(), "zuna-backend-"));
  const settings = { dataDir, testEndpoints: true, ...options, guards: { ...NO_GUARDS, ...options.guards } };
  let running = await start({ port: 0, ...settings });
  const { origin } = running;

  async function ask<Answer>(path: string, body?: object): Promise<Answer> {
    // A connection that is kept would be found dead after a restart.
    const headers = { connection: "close" };
    const method = body ? "POST" : "GET";
    const response = await fetch(`${origin}/test/${path}`, { method, headers, body: JSON.stringify(body) });
    if (!response.ok) throw new Error(`/test/${path} answered ${response.status} ${await response.text()}`);
    return response.json();
  }

  /** Posts to `/test/<name>`. */
  const control = (name: Control, body: object = {}) => ask<unknown>(name, body);

  return {
    origin,
    dataDir,
    control,
    operatorUrl: () => origin + running.operatorPath,

    /** The code that was mailed to this address last. */
    async latestCode(email: string): Promise<string> {
      const { codes } = await ask<{ codes: MailedCode[] }>(`codes?to=${encodeURIComponent(email)}`);
      if (!codes[0]) throw new Error(`no code was mailed to ${email}`);
      return codes[0].code;
    },
    /** Newest first. */
    pushes: (token: string) => ask<SentPush[]>(`pushes?token=${encodeURIComponent(token)}`),
    /** Oldest first. */
    reports: async () => (await ask<{ reports: Report[] }>("reports")).reports,
    /** Sets the server's clock this far ahead of the real one. */
    shiftClock: (offsetMs: number) => control("time", { offsetMs }),
    /** Lets the device sign in beside the user's phone instead of waiting to replace it. */
    linkDevice: (device: DeviceAddress) => control("session", { ...device, role: "linked" }),
    /** Drops the hub connection of a device, of a user, or of everybody, as a bad network would. */
    cutHub: (whose: Partial<DeviceAddress> = {}) => control("cut", whose),

    /** Comes back on the same address with the same state; `whileDown` runs in between. */
    async restart(whileDown?: () => Promise<unknown>): Promise<void> {
      await running.stop();
      // Clients in this process must see their kept connections close, or they would use them again.
      for (let turn = 0; turn < 5; turn++) await setImmediate();
      await whileDown?.();
      running = await start({ ...settings, port: Number(new URL(origin).port) });
    },
    async stop(): Promise<void> {
      await running.stop();
      rmSync(dataDir, { recursive: true, force: true });
    },
  };
}
