/*
 * Keeps the latest answer and its ETag, in memory only, for the reads listed below. The API client
 * sends the stored ETag with the next equal read, and on a 304 hands out the stored data. That is
 * the same object each time, not a copy, so a caller that changes an answer changes the later ones
 * too.
 */
import { isRecord } from "../../foundation/json";
import type { GetName } from "../../wire/api";
import { API_PREFIX } from "../../wire/constants";

/** The reads that the server answers with an ETag. */
const CONDITIONAL_METHODS: readonly GetName[] = [
  "contacts.getContacts",
  "contacts.getRequests",
  "users.getUsers",
  "account.getAuthorizations",
  "account.getAvatarProviders",
  "chat.getConversations",
  "chat.getPinnedMessages",
  "help.getConfig",
  "help.getAppConfig",
  "stickers.getStickerSets",
  "langpack.getLanguages",
  "langpack.getDifference",
];

interface CacheableRequest {
  method?: string;
  url?: string;
  params?: unknown;
}

interface CacheEntry {
  etag: string;
  data: unknown;
}

/** The key names neither origin nor account, so the cache is emptied when either changes. */
const entries = new Map<string, CacheEntry>();

function cacheKey({ url = "", params }: CacheableRequest): string {
  // Sorted by name, so `{ b: 2, a: 1 }` and `{ a: 1, b: 2 }` share the key ending in `?a=1&b=2`.
  const query = Object.entries(isRecord(params) ? params : {})
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, value]) => `${name}=${String(value)}`)
    .join("&");
  return query ? `${url}?${query}` : url;
}

/**
 * A request without a method counts as a read, as it does in axios.
 */
export function isGet({ method = "get" }: CacheableRequest): boolean {
  return method.toLowerCase() === "get";
}

export function isConditionalGet(request: CacheableRequest): boolean {
  return isGet(request) && CONDITIONAL_METHODS.some((name) => request.url?.includes(API_PREFIX + name));
}

export function cachedAnswer(request: CacheableRequest): CacheEntry | undefined {
  return isConditionalGet(request) ? entries.get(cacheKey(request)) : undefined;
}

export function cacheAnswer(request: CacheableRequest, entry: CacheEntry): void {
  entries.set(cacheKey(request), entry);
}

export function clearHttpCache(): void {
  entries.clear();
}
