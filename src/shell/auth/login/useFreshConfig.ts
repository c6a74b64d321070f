import { onForeground } from "../../../foundation/onForeground";
import { useFocusEffect } from "../../../platform/navigation";
import { reloadAppConfig } from "../../../session/config/appConfigStore";

function followConfig(): () => void {
  void reloadAppConfig();
  return onForeground(() => void reloadAppConfig());
}

/** The server decides whether one may sign up and which providers are offered, and may change its mind. */
export function useFreshConfig(): void {
  useFocusEffect(followConfig);
}
