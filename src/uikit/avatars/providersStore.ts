import { bestEffort } from "../../foundation/async/bestEffort";
import { isRecord } from "../../foundation/json";
import { getItem, setItem } from "../../platform/keyValueStore";
import { create } from "../../platform/store";
import type { AvatarProviders } from "./addresses";
import { getProviders } from "./avatarApi";

export const AVATAR_PROVIDERS_STORAGE_KEY = "avatarProviders";

/** The map is the same for every account, so a sign-out leaves it alone. */
interface AvatarProvidersState {
  providers: AvatarProviders;
  loaded: boolean;
  /** Never rejects. */
  hydrate(): Promise<void>;
  load(): Promise<void>;
}

function isProviderMap(value: unknown): value is AvatarProviders {
  return isRecord(value) && Object.values(value).every((base) => typeof base === "string");
}

export const useAvatarProvidersStore = create<AvatarProvidersState>()((set, get) => ({
  providers: {},
  loaded: false,

  async hydrate() {
    if (get().loaded) return;
    try {
      const stored = await getItem(AVATAR_PROVIDERS_STORAGE_KEY);
      // The server may have answered meanwhile, and its map is the newer one.
      if (!stored || get().loaded) return;
      const providers: unknown = JSON.parse(stored);
      if (isProviderMap(providers)) set({ providers, loaded: true });
    } catch (error) {
      console.warn("avatarProvidersStore.hydrate failed:", error);
    }
  },

  async load() {
    const { providers } = await getProviders();
    set({ providers, loaded: true });
    bestEffort(
      setItem(AVATAR_PROVIDERS_STORAGE_KEY, JSON.stringify(providers)),
      "avatarProvidersStore.load failed:",
    );
  },
}));
