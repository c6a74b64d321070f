/*
 * Holds the API origin in use and the server's list of others, in module state that is also saved
 * to the key-value store. Requests wait for `whenEndpointReady` before they read `getApiBaseUrl`,
 * which gives the primary until an origin is known. Candidates are worked out anew from the build
 * values and the list on each call, so a new list counts at once. The switcher changes the origin,
 * and hears of failed calls through the reporter it registers here.
 */
import { buildValue } from "../../platform/buildValues";
import { getItem, setItem } from "../../platform/keyValueStore";
import { buildCandidates, resolveStored } from "./endpointRules";

const CURRENT_KEY = "endpoint:current";
const SERVER_LIST_KEY = "endpoint:serverList";
const PLACEHOLDER_ORIGIN = "https://api.zuna.local";

type EndpointListener = (origin: string, previous: string) => void;
/** Resolves true when it moved the client to another origin. */
type NetworkFailureReporter = () => Promise<boolean>;

let current: string | undefined;
/** Undefined until the server or the hydration has given one. */
let serverList: readonly string[] | undefined;
let hydration: Promise<void> | undefined;
let reporter: NetworkFailureReporter | null = null;
const listeners = new Set<EndpointListener>();

function sortEndpoints() {
  const fallbacks = (buildValue("API_FALLBACK_URLS") ?? "")
    .split(",")
    .map((entry) => entry.trim())
    .filter(Boolean);
  return buildCandidates(buildValue("API_BASE_URL") || PLACEHOLDER_ORIGIN, serverList ?? [], fallbacks);
}

export const getCandidates = () => sortEndpoints().candidates;
export const getRejectedEndpoints = () => sortEndpoints().rejected;
export const getPrimary = () => getCandidates()[0];
export const getApiBaseUrl = () => current ?? getPrimary();

async function hydrate(): Promise<void> {
  try {
    const [storedOrigin, storedList] = await Promise.all([getItem(CURRENT_KEY), getItem(SERVER_LIST_KEY)]);
    // A list that the server sent while storage was being read is newer, so it wins; even an empty
    // one counts as sent.
    if (!serverList && storedList) {
      const list: unknown = JSON.parse(storedList);
      if (Array.isArray(list)) serverList = list.filter((entry) => typeof entry === "string");
    }
    // Comes after the list: a stored origin that only the server's list names would otherwise be
    // no candidate and give way to the primary.
    current ??= resolveStored(storedOrigin, getCandidates());
  } catch (error) {
    console.warn("[endpoint] не удалось прочитать сохранённый адрес:", error);
    current ??= getPrimary();
  }
}

/** Never rejects. */
export function whenEndpointReady(): Promise<void> {
  // One shared promise, so storage is read once however many calls wait.
  hydration ??= hydrate();
  return hydration;
}

export async function setApiBaseUrl(origin: string): Promise<void> {
  const previous = getApiBaseUrl();
  current = origin;
  if (origin !== previous) {
    // `current` is already the new origin here, so what a listener requests goes there. The copy
    // keeps a listener added meanwhile out of this round.
    for (const listener of [...listeners]) listener(origin, previous);
  }
  // A failed save affects only the next start; this run keeps the new origin.
  await setItem(CURRENT_KEY, origin).catch((error) =>
    console.warn("[endpoint] не удалось сохранить адрес:", error),
  );
}

export async function setServerEndpoints(list: readonly string[]): Promise<void> {
  serverList = [...list];
  await setItem(SERVER_LIST_KEY, JSON.stringify(list)).catch((error) =>
    console.warn("[endpoint] не удалось сохранить список адресов:", error),
  );
}

export function onEndpointChange(listener: EndpointListener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function setNetworkFailureReporter(next: NetworkFailureReporter | null): void {
  reporter = next;
}

export async function reportNetworkFailure(): Promise<boolean> {
  // Without a reporter nothing can move, and the API client then rethrows the original error.
  return reporter ? reporter() : false;
}
