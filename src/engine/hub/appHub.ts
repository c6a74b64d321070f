// The app's one realtime connection. Nobody opens or closes it: it runs while an owner is attached and the
// app is in the foreground, or has something to send.

import type { Stop } from "../../foundation/async/stop";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { AppState, type AppStateStatus } from "../../foundation/trackedToolkit";
import { setBackgroundTimer } from "../../platform/clock";
import { type HubConnection, HubConnectionState } from "../../platform/hub";
import { type NetworkState, onNetworkState } from "../../platform/networkState";
import { getApiBaseUrl, onEndpointChange, whenEndpointReady } from "../../session/transport/endpointStore";
import { APP_HUB_PATH } from "../../wire/constants";
import type { HubEvents, HubMethods } from "../../wire/hub";
import { createHubChannel, type HubChannel } from "./hubChannel";
import { invoke, isOpen } from "./hubConnection";
import { HubDisconnectedError, NO_CONNECTION } from "./hubErrors";
import { createSendWaiters } from "./sendWaiters";

/** A glance at another app should not cost a reconnect. */
export const BACKGROUND_GRACE_MS = 5000;

export const APP_HUB_EVENTS = [
  "updatesAvailable",
  "receiveMessage",
  "drainComplete",
  "realtimeEvent",
] as const satisfies (keyof HubEvents)[];

type HubOwnerName = "chat" | "updates";

export interface HubOwner {
  events: { [Name in keyof HubEvents]?: (...args: HubEvents[Name]) => void };
  /** After every start and every automatic reconnect. */
  onConnected?(): void;
  onReconnecting?(): void;
  /** The automatic reconnect gave up, or the server closed the connection. */
  onClosed?(): void;
}

const owners = new Map<HubOwnerName, HubOwner>();
const sendWaiters = createSendWaiters();
let channel: HubChannel | undefined;
let cancelPause: (() => void) | undefined;
/** How many callers of `keepOpen` are still sending. */
let sends = 0;
let lastNetwork: NetworkState | undefined;
let watchingDevice = false;

const inBackground = () => AppState.currentState === "background";
const isOffline = () => lastNetwork?.isConnected === false;
const isWanted = () => owners.size > 0 && (!inBackground() || (sends > 0 && !isOffline()));

/** Completes when the first attempt is over, successful or not. The same name again replaces the record. */
export async function attach(name: HubOwnerName, owner: HubOwner): Promise<void> {
  // The server hands out what waits once for each connection, and on this one nobody has taken it.
  const isTooLate = isConnected() && !owners.has(name);
  owners.set(name, owner);
  dropPause();
  await whenEndpointReady();
  if (isTooLate) await channel?.stop();
  if (owners.size > 0) await ensureChannel().start();
}

export async function detach(name: HubOwnerName): Promise<void> {
  owners.delete(name);
  if (!owners.has("chat")) sendWaiters.failAll();
  if (owners.size === 0) await channel?.stop();
}

/** In any state; null between attempts. */
export function connection(): HubConnection | null {
  return channel?.connection() ?? null;
}

export function isConnected(): boolean {
  return isOpen(connection());
}

function openConnection(): HubConnection | null {
  return isConnected() ? connection() : null;
}

export function requireConnected(failureMessage = NO_CONNECTION): HubConnection {
  const open = openConnection();
  if (!open) throw new HubDisconnectedError(failureMessage);
  return open;
}

/**
 * Until the returned function is called, a hidden app with a network keeps the connection, or opens it again for whoever
 * waits for it.
 */
export function keepOpen(): Stop {
  sends += 1;
  dropPause();
  return () => {
    sends -= 1;
    pauseIfHidden();
  };
}

/**
 * Waits only where a connection is to be expected: with the chat running, and not hidden with nothing to send. A network
 * may be back in a moment, so in the foreground its absence counts only for `hasty` calls, of which the user sees nothing
 * while they wait.
 */
export async function awaitConnected({ hasty = false } = {}): Promise<HubConnection> {
  const isHopeless = !owners.has("chat") || cancelPause || !isWanted();
  if (isConnected() || isHopeless || (hasty && isOffline())) return requireConnected();
  const connected = sendWaiters.add();
  channel?.nudge();
  // The pause may have stopped it.
  if (inBackground()) void ensureChannel().start();
  return connected;
}

/** The call is skipped without a connection, which suits calls that are worth nothing later. */
export async function invokeIfConnected<Name extends keyof HubMethods>(
  name: Name,
  ...args: Parameters<HubMethods[Name]>
): Promise<void> {
  const open = openConnection();
  if (open) await invoke(open, name, ...args);
}

function ensureChannel(): HubChannel {
  channel ??= createHubChannel(
    APP_HUB_PATH,
    {
      registerEvents(fresh) {
        for (const name of APP_HUB_EVENTS) fresh.on(name, forwardToOwners(name));
      },
      onConnected() {
        tellOwners((owner) => owner.onConnected?.());
        const open = openConnection();
        if (open) sendWaiters.releaseAll(open);
      },
      onReconnecting() {
        tellOwners((owner) => owner.onReconnecting?.());
        if (!isWanted()) pauseNow();
      },
      onClosed: () => tellOwners((owner) => owner.onClosed?.()),
    },
    getApiBaseUrl(),
  );
  watchDevice();
  return channel;
}

function forwardToOwners<Name extends keyof HubEvents>(name: Name) {
  return (...args: HubEvents[Name]) => tellOwners((owner) => owner.events[name]?.(...args));
}

function tellOwners(tell: (owner: HubOwner) => void): void {
  for (const [name, owner] of [...owners]) {
    try {
      tell(owner);
    } catch (error) {
      console.warn(`[hub] обработчик ${name} упал:`, error);
    }
  }
}

function watchDevice(): void {
  if (watchingDevice) return;
  watchingDevice = true;
  AppState.addEventListener("change", handleAppState);
  onEndpointChange(() => void handleEndpointChange());
  onNetworkState(handleNetChange);
}

function handleAppState(state: AppStateStatus): void {
  if (state !== "active") {
    pauseIfHidden();
    return;
  }
  dropPause();
  if (owners.size > 0) void ensureChannel().start();
}

function pauseIfHidden(): void {
  if (AppState.currentState === "active" || sends > 0) return;
  cancelPause ??= setBackgroundTimer(pauseNow, BACKGROUND_GRACE_MS);
}

function dropPause(): void {
  cancelPause?.();
  cancelPause = undefined;
}

/** The owners stay attached, so that the return to the foreground connects again. */
function pauseNow(): void {
  dropPause();
  sendWaiters.failAll();
  void channel?.stop();
}

async function handleEndpointChange(): Promise<void> {
  const onOldOrigin = channel;
  if (!onOldOrigin) return;
  channel = undefined;
  await onOldOrigin.stop();
  if (isWanted()) await ensureChannel().start();
}

// A socket does not notice that its network is gone until it times out, and a retry may be a minute away.
function handleNetChange(network: NetworkState): void {
  const last = lastNetwork;
  lastNetwork = network;
  if (!last || !network.isConnected || !isWanted()) return;
  if (last.isConnected && last.type !== network.type) {
    diagLog("hub", `[hub] сеть сменилась (${last.type} → ${network.type}) — переподключаюсь`);
    void restart();
  } else if (!last.isConnected && !isConnected()) {
    diagLog("hub", "[hub] сеть вернулась — переподключаюсь сразу");
    void restart();
  }
}

async function restart(): Promise<void> {
  const restarted = channel;
  if (!restarted || connection()?.state === HubConnectionState.Connecting) return;
  await restarted.stop();
  if (restarted === channel && isWanted()) await restarted.start();
}
