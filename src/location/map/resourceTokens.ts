import { isRecord, parseJson } from "../../foundation/json";
import type { IsoTime } from "../../wire/records";

export const RESOURCE_SCOPES = ["tiles"] as const;
/** A token with this much time left, or less, is renewed. */
export const REFRESH_BEFORE_MS = 86_400_000;

export type ResourceScope = (typeof RESOURCE_SCOPES)[number];

export interface StoredResourceToken {
  token: string;
  expiresAt: number;
}

type Listener = (token: string | null) => void;

interface ResourceTokenDeps {
  api: { getResourceToken(scope: ResourceScope): Promise<{ token: string; expiresAt: IsoTime }> };
  storage: {
    get(name: string): Promise<string | null>;
    set(name: string, text: string): Promise<void>;
    remove(names: string[]): Promise<void>;
  };
  now(): number;
  hasSession(): boolean;
}

interface Slot {
  /** It may have expired. */
  held?: StoredResourceToken;
  isRead?: boolean;
  renewal?: Promise<void>;
}

const storageName = (scope: ResourceScope) => `resourceToken:${scope}`;

function parseStored(text: string | null): StoredResourceToken | undefined {
  const stored = parseJson(text);
  if (!isRecord(stored) || typeof stored.token !== "string" || typeof stored.expiresAt !== "number")
    return undefined;
  return { token: stored.token, expiresAt: stored.expiresAt };
}

export function createResourceTokens({ api, storage, now, hasSession }: ResourceTokenDeps) {
  /** A sign-out throws the slots away, and work that began with one of them then changes nothing. */
  const slots = new Map<ResourceScope, Slot>();
  const listeners = new Set<{ scope: ResourceScope; listener: Listener }>();

  function peekResourceToken(scope: ResourceScope): string | null {
    const held = slots.get(scope)?.held;
    return held && held.expiresAt > now() ? held.token : null;
  }

  function tell(scope: ResourceScope): void {
    for (const entry of [...listeners]) if (entry.scope === scope) entry.listener(peekResourceToken(scope));
  }

  async function load(scope: ResourceScope, slot: Slot): Promise<void> {
    const text = await storage.get(storageName(scope)).catch((error) => {
      console.warn(`[resourceToken] не удалось прочитать токен ${scope}:`, error);
      return null;
    });
    if (slots.get(scope) !== slot || slot.isRead) return;
    slot.isRead = true;
    slot.held = parseStored(text);
    if (slot.held) tell(scope);
  }

  async function renew(scope: ResourceScope, slot: Slot): Promise<void> {
    const answer = await api.getResourceToken(scope);
    const expiresAt = Date.parse(answer.expiresAt);
    if (slots.get(scope) !== slot || !answer.token || Number.isNaN(expiresAt)) return;
    slot.held = { token: answer.token, expiresAt };
    tell(scope);
    await storage
      .set(storageName(scope), JSON.stringify(slot.held))
      .catch((error) => console.warn(`[resourceToken] не удалось сохранить токен ${scope}:`, error));
  }

  /** Never fails: when a renewal does, the held token is given out for as long as it is valid. */
  async function getResourceToken(scope: ResourceScope): Promise<string | null> {
    if (!hasSession()) return null;
    const slot = slots.get(scope) ?? {};
    slots.set(scope, slot);
    if (!slot.isRead) await load(scope, slot);
    if (slots.get(scope) !== slot) return null;
    if (slot.held && slot.held.expiresAt - now() > REFRESH_BEFORE_MS) return slot.held.token;

    slot.renewal ??= renew(scope, slot)
      .catch((error) => console.warn(`[resourceToken] не удалось обновить токен ${scope}:`, error))
      .finally(() => {
        slot.renewal = undefined;
      });
    await slot.renewal;
    return peekResourceToken(scope);
  }

  return {
    getResourceToken,
    peekResourceToken,

    subscribeResourceToken(scope: ResourceScope, listener: Listener): () => void {
      const entry = { scope, listener };
      listeners.add(entry);
      return () => void listeners.delete(entry);
    },

    async clearResourceTokens(): Promise<void> {
      const held = RESOURCE_SCOPES.filter((scope) => slots.get(scope)?.held);
      slots.clear();
      for (const scope of held) tell(scope);
      await storage
        .remove(RESOURCE_SCOPES.map(storageName))
        .catch((error) => console.warn("[resourceToken] не удалось стереть токены:", error));
    },

    async ensureAll(): Promise<void> {
      await Promise.all(RESOURCE_SCOPES.map(getResourceToken));
    },

    reset(): void {
      slots.clear();
      listeners.clear();
    },
  };
}
