/*
 * Holds the map from which avatar addresses are built, together with a copy on the device. Reading
 * the stored copy and taking the server's answer both go through one kept value, whose last
 * callback puts the map into the store.
 */
import { quietly } from "../../foundation/async/quietly";
import { isRecord } from "../../foundation/json";
import { keepValue } from "../../foundation/keepValue";
import { deviceItem } from "../../foundation/places";
import { create } from "../../platform/store";
import type { AvatarProviders } from "./addresses";
import { getProviders } from "./avatarApi";

export const AVATAR_PROVIDERS_STORAGE_KEY = "avatarProviders";

/** The map is the same for every account, so a sign-out leaves it alone. */
interface AvatarProvidersState {
  providers: AvatarProviders;
  /** Never rejects. */
  hydrate(): Promise<unknown>;
  load(): Promise<void>;
}

/**
 * An empty record passes, while {"a":1} fails and is replaced by an empty map.
 */
function isProviderMap(value: unknown): value is AvatarProviders {
  return isRecord(value) && Object.values(value).every((base) => typeof base === "string");
}

export const useAvatarProvidersStore = create<AvatarProvidersState>()((set) => {
  const kept = keepValue(
    deviceItem(AVATAR_PROVIDERS_STORAGE_KEY),
    (stored): AvatarProviders => (isProviderMap(stored) ? stored : {}),
    (providers) => set({ providers }),
  );
  return {
    providers: {},
    hydrate: () => quietly(kept.read()),

    // A failed request rejects before the kept value is touched, so the map already known stays.
    async load() {
      const { providers } = await getProviders();
      void kept.change(() => providers);
    },
  };
});
