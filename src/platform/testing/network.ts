import type { HubConnection } from "../hub";
import { type NetworkState, pretendNetwork } from "../internal/network/connectivity";
import { type ScriptedTransfer, transferScript } from "../internal/network/exchange";
import { hubDoubles } from "../internal/network/hubDoubles";
import { clearRoutes, setRoute } from "../internal/network/routes";
import { type Script, type ScriptedRequest, scripts } from "../internal/network/scripted";

export const networkControls = {
  network: {
    /** Only what the device says of its network; `route` is what takes a server away. */
    set: (state: NetworkState) => pretendNetwork(state),
    /** Calls, sockets and transfers for `origin` go to `target`; null puts it out of reach. */
    route: setRoute,
  },
  http: {
    /** Answers every request in the server's place; null gives them back to the network. */
    answer(script: Script<ScriptedRequest> | null) {
      scripts.http = script ?? undefined;
    },
  },
  transfers: {
    /** The same for transfers. The answer's `data`, bytes or text, is what a download writes. */
    answer(script: Script<ScriptedTransfer> | null) {
      transferScript.current = script ?? undefined;
    },
  },
  hub: {
    /** What the next `build()` gives: an object with as much of a connection as the test needs. */
    next: (connection: object) => void hubDoubles.push(connection as HubConnection),
  },
};

export function resetNetwork(): void {
  clearRoutes();
  pretendNetwork(undefined);
  scripts.http = undefined;
  transferScript.current = undefined;
  hubDoubles.length = 0;
}
