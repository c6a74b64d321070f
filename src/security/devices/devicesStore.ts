// This folder shows the devices on which the account is signed in, and signs them out.

import { createAccountStore } from "../../session/account/accountStore";
import { oneRunPerStay } from "../../session/account/stay";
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
}

const AT_REST = { loading: false, refreshing: false };

const loadDevices = oneRunPerStay(async (stay) => {
  try {
    const { data } = await devicesApi.list();
    useDevicesStore.setState({ ...AT_REST, items: data, loaded: true });
  } catch (error) {
    if (!stay.isOver) useDevicesStore.setState(AT_REST);
    throw error;
  }
});

export const useDevicesStore = createAccountStore<DevicesStore>((set, get) => ({
  items: [],
  loaded: false,
  ...AT_REST,

  refresh({ silent = false } = {}) {
    const run = loadDevices();
    if (!silent) set(get().loaded ? { refreshing: true } : { loading: true });
    return run;
  },
}));
