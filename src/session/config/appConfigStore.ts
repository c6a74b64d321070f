/*
 * Holds the app configuration and the server's own configuration, keeps both on the device and
 * refreshes them from the server. `hydrate` brings back the kept copies. `load` requests both at
 * once and hands each answer to its keeper, whose callback writes it to the store. A successful
 * app configuration also clears a refusal of this build that was noted before the load began, and
 * the server configuration supplies the API endpoints.
 */
import { quietly } from "../../foundation/async/quietly";
import { isRecord } from "../../foundation/json";
import { keepValue } from "../../foundation/keepValue";
import { deviceItem } from "../../foundation/places";
import { os } from "../../platform/device";
import { create } from "../../platform/store";
import type { ServerConfig } from "../../wire/help";
import { getAppStore, getAppVersionName } from "../device/appBuild";
import { getDeviceLocale } from "../device/deviceLocale";
import { setServerEndpoints } from "../transport/endpointStore";
import { type AppConfig, DEFAULT_APP_CONFIG, mergeAppConfig, textList } from "./appConfig";
import { helpApi } from "./helpApi";
import { useUpdateStore } from "./updateStore";

const APP_CONFIG_KEY = "appConfig";
const SERVER_CONFIG_KEY = "appServerConfig";

interface AppConfigState {
  config: AppConfig;
  /** As the server sent it. */
  serverConfig: Partial<ServerConfig> | null;
  /** `config` came from the server, in this run or an earlier one, and is not just the defaults. */
  known: boolean;
  hydrate(): Promise<unknown>;
  /** Never rejects. `v` is the configuration version to ask for. */
  load(options?: { v?: number }): Promise<void>;
}

type VersionSource = () => number | undefined;

/**
 * Set from configVersion.ts, which imports this module; importing it back from here would form a
 * cycle.
 */
let knownVersion: VersionSource | null = null;

export function setKnownConfigVersionSource(source: VersionSource | null): void {
  knownVersion = source;
}

export const useAppConfigStore = create<AppConfigState>()((set) => {
  // A stored copy goes through the merge again, so fields that it lacks or holds in a wrong type
  // get the current defaults.
  const kept = keepValue(
    deviceItem(APP_CONFIG_KEY),
    (stored) => (isRecord(stored) ? mergeAppConfig(stored) : DEFAULT_APP_CONFIG),
    (config) => set({ config, known: true }),
  );
  // Only checked to be a record. Its members stay unchecked, so a reader has to check them itself,
  // as `load` does with `textList`.
  const keptServer = keepValue(
    deviceItem(SERVER_CONFIG_KEY),
    (stored): Partial<ServerConfig> | null => (isRecord(stored) ? stored : null),
    (serverConfig) => set({ serverConfig }),
  );

  return {
    config: DEFAULT_APP_CONFIG,
    serverConfig: null,
    known: false,

    hydrate: () => quietly(Promise.all([kept.read(), keptServer.read()])),

    // The default for `v` is worked out at each call and is undefined while no version has been
    // seen.
    async load({ v = knownVersion?.() } = {}) {
      // The epoch must be read before the requests go out. If it is 0 here and a refusal during
      // the load raises it to 1, the clear below is ignored and the signal survives.
      const { upgradeEpoch, clearUpgradeSignal } = useUpdateStore.getState();
      const query = {
        ...getDeviceLocale(),
        platform: os,
        appVersion: getAppVersionName(),
        store: getAppStore(),
        v,
      };
      // `allSettled` lets either answer be used when the other request fails, and keeps a failed
      // request from rejecting the load.
      const [server, app] = await Promise.allSettled([helpApi.getConfig(), helpApi.getAppConfig(query)]);

      if (server.status === "fulfilled") {
        void keptServer.change(() => server.value);
        void setServerEndpoints(textList(server.value?.apiEndpoints, []));
      } else {
        console.warn("[config] help.getConfig не удался:", server.reason);
      }
      // The configuration in force and any upgrade signal stay as they are.
      if (app.status === "rejected") return console.warn("[config] help.getAppConfig не удался:", app.reason);

      const config = mergeAppConfig(app.value);
      void kept.change(() => config);
      clearUpgradeSignal(upgradeEpoch);
    },
  };
});

export const appConfig = () => useAppConfigStore.getState().config;
export const reloadAppConfig = () => useAppConfigStore.getState().load();

/** False until the configuration is known. */
export function useStreaksEnabled(): boolean {
  // The defaults have streaks enabled, so without `known` they would show before the server had a
  // say.
  return useAppConfigStore(({ known, config }) => known && config.streaks.enabled);
}
