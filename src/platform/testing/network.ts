import { clearRoutes, setRoute } from "../internal/network/routes";
import { type Script, type ScriptedRequest, scripts } from "../internal/network/scripted";

export const networkControls = {
  network: {
    /** Calls, sockets and transfers for `origin` go to `target`; null puts it out of reach. */
    route: setRoute,
  },
  http: {
    /** Answers every request in the server's place; null gives them back to the network. */
    answer(script: Script<ScriptedRequest> | null) {
      scripts.http = script ?? undefined;
    },
  },
};

export function resetNetwork(): void {
  clearRoutes();
  scripts.http = undefined;
}
