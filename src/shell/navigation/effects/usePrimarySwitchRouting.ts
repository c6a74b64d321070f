import { useEffect, useRef } from "react";
import { usePrimarySwitchStore } from "../../../security/primarySwitch/primarySwitchStore";
import { switchView } from "../../../session/account/primarySwitchView";
import { openRoute } from "../navigationRef";

const ROUTES = { asked: "PrimarySwitchRequest", waiting: "PrimarySwitch" } as const;

/** Shows a request to change the primary phone once, and again only after it was gone or changed sides. */
export function usePrimarySwitchRouting(isInMain: boolean): void {
  const state = usePrimarySwitchStore((store) => store.state);
  const lastSwitchKey = useRef<string>(undefined);

  useEffect(() => {
    if (!isInMain) return;
    const view = switchView(state);
    const key = view.kind === "none" ? undefined : `${view.kind}:${view.pending.switchId}`;
    const isNew = key !== lastSwitchKey.current;
    lastSwitchKey.current = key;
    if (view.kind !== "none" && isNew) openRoute(ROUTES[view.kind]);
  }, [isInMain, state]);
}
