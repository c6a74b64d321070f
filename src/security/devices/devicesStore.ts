// This folder shows the devices on which the account is signed in, and signs them out.

import { create } from "../../platform/store";
import { devicesApi } from "../../session/device/devicesApi";
import type { DeviceAuthorization } from "../../wire/account";

interface DevicesStore {
  items: DeviceAuthorization[];
  /** The first load is under way, and is not a silent one. */
  loading: boolean;
  /** A later load is under way, and is not a silent one. */
  refreshing: boolean;
  loaded: boolean;

  /** Joins a refresh that is under way. */
  refresh(options?: { silent?: boolean }): Promise<void>;
  clear(): void;
}

const AT_REST = { loading: false, refreshing: false };

/** `clear` lets go of it, so that its answer cannot bring one account's devices to the next. */
let running: Promise<void> | undefined;

export const useDevicesStore = create<DevicesStore>()((set, get) => ({
  items: [],
  loaded: false,
  ...AT_REST,

  refresh({ silent = false } = {}) {
    if (running) return running;
    const finish = (change?: Partial<DevicesStore>) => {
      if (running !== run) return;
      running = undefined;
      set({ ...AT_REST, ...change });
    };
    const run: Promise<void> = devicesApi.list().then(
      ({ data }) => finish({ items: data, loaded: true }),
      (error: unknown) => {
        finish();
        throw error;
      },
    );
    running = run;
    if (!silent) set(get().loaded ? { refreshing: true } : { loading: true });
    return run;
  },

  clear() {
    running = undefined;
    set({ items: [], loaded: false, ...AT_REST });
  },
}));
