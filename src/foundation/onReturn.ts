import { onNetworkState } from "../platform/networkState";
import { type Stop, stopAll } from "./async/stop";
import { onForeground } from "./onForeground";

const connectionListeners = new Set<() => void>();

/** The hub calls this at each of its connections: a server can come back while the network has been there all along. */
export function announceConnection(): void {
  for (const listener of [...connectionListeners]) {
    if (connectionListeners.has(listener)) listener();
  }
}

/** Calls the listener whenever the network, the server or the user is back, until the returned function is called. */
export function onReturn(listener: () => void): Stop {
  let wasOffline = false;
  const stopWatchingNetwork = onNetworkState(({ isConnected }) => {
    const isBack = wasOffline && isConnected === true;
    wasOffline = isConnected === false;
    if (isBack) listener();
  });
  const hearConnection = () => listener();
  connectionListeners.add(hearConnection);
  return stopAll([
    stopWatchingNetwork,
    onForeground(listener),
    () => void connectionListeners.delete(hearConnection),
  ]);
}
