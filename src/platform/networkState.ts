import {
  type NetworkState,
  networkListeners,
  presentState,
  watchBrowser,
} from "./internal/network/connectivity";

export type { NetworkState };

export async function getNetworkState(): Promise<NetworkState> {
  return presentState();
}

/** The listener's first call, made before this returns, tells the present state. */
export function onNetworkState(listener: (state: NetworkState) => void): () => void {
  watchBrowser();
  const { remove } = networkListeners.add(listener);
  listener(presentState());
  return remove;
}
