import { isRecord, type JsonRecord } from "../../foundation/json";
import { os } from "../../platform/device";
import { getItem, setItem } from "../../platform/keyValueStore";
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
  /** The server has answered since the app started, so the stored copy cannot be newer than the one in memory. */
  loaded: boolean;
  /** `config` came from the server, in this run or an earlier one, and is not just the defaults. */
  known: boolean;
  hydrate(): Promise<void>;
  /** Never rejects. `v` is the configuration version to ask for. */
  load(options?: { v?: number }): Promise<void>;
}

type VersionSource = () => number | undefined;

let knownVersion: VersionSource | null = null;

export function setKnownConfigVersionSource(source: VersionSource | null): void {
  knownVersion = source;
}

const logFailure = (line: string) => (error: unknown) => void console.warn(line, error);

async function readStored(key: string): Promise<JsonRecord | undefined> {
  const stored: unknown = JSON.parse((await getItem(key)) ?? "null");
  return isRecord(stored) ? stored : undefined;
}

export const useAppConfigStore = create<AppConfigState>()((set, get) => {
  async function takeServerConfig(serverConfig: ServerConfig): Promise<void> {
    set({ serverConfig });
    void setServerEndpoints(textList(serverConfig?.apiEndpoints, []));
    await setItem(SERVER_CONFIG_KEY, JSON.stringify(serverConfig)).catch(
      logFailure("[config] не удалось сохранить конфиг сервера:"),
    );
  }

  return {
    config: DEFAULT_APP_CONFIG,
    serverConfig: null,
    loaded: false,
    known: false,

    async hydrate() {
      const config = await readStored(APP_CONFIG_KEY).catch(
        logFailure("[config] не удалось прочитать сохранённый конфиг:"),
      );
      if (config && !get().loaded) set({ config: mergeAppConfig(config), known: true });
      const serverConfig = await readStored(SERVER_CONFIG_KEY).catch(
        logFailure("[config] не удалось прочитать сохранённый серверный конфиг:"),
      );
      if (serverConfig && !get().loaded) set({ serverConfig });
    },

    async load({ v = knownVersion?.() } = {}) {
      const { upgradeEpoch, clearUpgradeSignal } = useUpdateStore.getState();
      const query = {
        ...getDeviceLocale(),
        platform: os,
        appVersion: getAppVersionName(),
        store: getAppStore(),
        v,
      };
      const [server, app] = await Promise.allSettled([helpApi.getConfig(), helpApi.getAppConfig(query)]);

      if (server.status === "fulfilled") await takeServerConfig(server.value);
      else console.warn("[config] help.getConfig не удался:", server.reason);
      if (app.status === "rejected") return console.warn("[config] help.getAppConfig не удался:", app.reason);

      const config = mergeAppConfig(app.value);
      set({ config, loaded: true, known: true });
      clearUpgradeSignal(upgradeEpoch);
      await setItem(APP_CONFIG_KEY, JSON.stringify(config)).catch(
        logFailure("[config] не удалось сохранить конфиг:"),
      );
    },
  };
});

export const appConfig = () => useAppConfigStore.getState().config;
export const reloadAppConfig = () => useAppConfigStore.getState().load();

/** False until the configuration is known. */
export function useStreaksEnabled(): boolean {
  return useAppConfigStore(({ known, config }) => known && config.streaks.enabled);
}
