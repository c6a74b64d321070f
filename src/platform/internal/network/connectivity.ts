import { createListeners } from "../listeners";
import { isNode } from "../runtime";

export interface NetworkState {
  type: string;
  /** Null when unknown. */
  isConnected: boolean | null;
}

/** Not every browser has it, and on a desktop it names no type. */
type WithConnection = Navigator & { connection?: EventTarget & { type?: string } };

const connection = () => (isNode ? undefined : (navigator as WithConnection).connection);

export const networkListeners = createListeners<NetworkState>();
let pretended: NetworkState | undefined;

export function presentState(): NetworkState {
  if (pretended) return pretended;
  if (!isNode && !navigator.onLine) return { type: "none", isConnected: false };
  return { type: connection()?.type ?? "wifi", isConnected: true };
}

function announce(): void {
  networkListeners.emit(presentState());
}

/** Adding the same listener again changes nothing. */
export function watchBrowser(): void {
  if (isNode) return;
  addEventListener("online", announce);
  addEventListener("offline", announce);
  connection()?.addEventListener("typechange", announce);
}

export function pretendNetwork(state: NetworkState | undefined): void {
  pretended = state;
  if (state) announce();
}
