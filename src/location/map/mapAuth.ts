import { stopAll } from "../../foundation/async/stop";
import { appConfig, useAppConfigStore } from "../../session/config/appConfigStore";
import { getApiBaseUrl } from "../../session/transport/endpointStore";
import { MAP_TOKEN_HEADER } from "../../wire/location";
import { mapProvider } from "./mapProvider";
import { shouldSendMapAuth } from "./origins";
import { peekResourceToken, subscribeResourceToken } from "./resourceTokenRefresh";

/** The map gets the token only while every configured style is the backend's own. */
export function syncMapAuth(): void {
  const { mapStyleUrl, mapStyleDarkUrl } = appConfig();
  const isOwnMap = shouldSendMapAuth(getApiBaseUrl(), [mapStyleUrl, mapStyleDarkUrl]);
  mapProvider().setRequestHeader(MAP_TOKEN_HEADER, isOwnMap ? peekResourceToken("tiles") : null);
}

export function startMapAuthSync(): () => void {
  syncMapAuth();
  return stopAll([
    subscribeResourceToken("tiles", syncMapAuth),
    useAppConfigStore.subscribe(({ config }, { config: before }) => {
      if (config.mapStyleUrl !== before.mapStyleUrl || config.mapStyleDarkUrl !== before.mapStyleDarkUrl)
        syncMapAuth();
    }),
  ]);
}
