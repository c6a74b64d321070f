import { useEffect, useRef } from "react";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { useStore } from "../../../platform/store";
import { isRouteAvailable } from "../../../routes/routes";
import { switchView } from "../../../session/account/primarySwitchView";
import { shellPorts as ports } from "../../startup/ports/shellPorts";
import { openRoute } from "../navigationRef";

const ROUTES = { asked: "PrimarySwitchRequest", waiting: "PrimarySwitch" } as const;

/** Shows a request to change the primary phone once, and again only after it was gone or changed sides. */
export function usePrimarySwitchRouting(isInMain: boolean): void {
  const state = useStore(ports.primarySwitchStore, (store) => store.state);
  const lastSwitchKey = useRef<string>(undefined);

  useEffect(() => {
    if (isInMain) bestEffort(ports.refreshPrimarySwitch());
  }, [isInMain]);

  useEffect(() => {
    if (!isInMain) return;
    const view = switchView(state);
    const key = view.kind === "none" ? undefined : `${view.kind}:${view.pending.switchId}`;
    const isNew = key !== lastSwitchKey.current;
    lastSwitchKey.current = key;
    if (view.kind === "none" || !isNew) return;
    if (isRouteAvailable(ROUTES[view.kind])) openRoute(ROUTES[view.kind]);
  }, [isInMain, state]);
}
