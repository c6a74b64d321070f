/*
 * Starts the services that do not depend on a signed-in user and sets off the reading of stored
 * state. Map, endpoint and config services come first, then the reads, then the listeners for
 * shares, profile links and payment returns. Nothing here is awaited, so the caller gets its stop
 * function while the reads may still be under way.
 */
import { useGroupCallStore } from "../../calls/group/groupCallStore";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { useStickerStore } from "../../chatdata/stickers/stickerStore";
import { bestEffort } from "../../foundation/async/bestEffort";
import { type Stop, stopAll } from "../../foundation/async/stop";
import { useDiagSettingsStore } from "../../foundation/diagnostics/diagSettingsStore";
import { useLiveLocationStore } from "../../location/live/liveLocationStore";
import { startMapAuthSync } from "../../location/map/mapAuth";
import { startResourceTokenRefresh } from "../../location/map/resourceTokenRefresh";
import { startProfileLinkListener } from "../../profile/profileLinks";
import { sweepArchiveFiles } from "../../security/backup/archive/temporaryFiles";
import { useAuthStore } from "../../session/account/authStore";
import { useLimitsStore } from "../../session/account/limitsStore";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { installConfigVersionTracking } from "../../session/config/configVersion";
import { useLanguageStore } from "../../session/language/languageStore";
import { startEndpointSwitcher } from "../../session/transport/endpointSwitcher";
import { useAvatarProvidersStore } from "../../uikit/avatars/providersStore";
import { startPaymentReturnListener } from "./inbound/paymentReturn";
import { initShareIntent } from "./inbound/shareIntent";
import { runLocalMigrations } from "./migrations";

/** What runs from the first frame on, whoever is or is not signed in. */
export function startProcessServices(): Stop {
  const stops = [
    startMapAuthSync(),
    startEndpointSwitcher(),
    startResourceTokenRefresh(),
    installConfigVersionTracking(),
  ];
  // The reads are set off before the inbound listeners start, but a share picked up on the next
  // line may still arrive before they have finished.
  restoreStoredState();
  stops.push(initShareIntent(), startProfileLinkListener(), startPaymentReturnListener());
  // Stops the services and listeners alone; reads already begun run on.
  return stopAll(stops);
}

/** Started in this order; none waits for the one before. */
function restoreStoredState(): void {
  // Building the array makes the calls, so every read has begun before the loop below sees the
  // first promise. The order of the entries is the order of the starts, not of the ends.
  const reads = [
    useAuthStore.getState().initialize(),
    runLocalMigrations(),
    sweepArchiveFiles(),
    useLanguageStore.getState().hydrate(),
    useUserDirectoryStore.getState().hydrate(),
    useAvatarProvidersStore.getState().hydrate(),
    useLiveLocationStore.getState().hydrate(),
    useGroupCallStore.getState().hydrate(),
    restoreAppConfig(),
    useLimitsStore.getState().hydrate(),
    useStickerStore.getState().hydrate(),
    useDiagSettingsStore.getState().hydrate(),
  ];
  // Each promise is handed over by itself, so no read depends on the outcome of another.
  for (const read of reads) bestEffort(read);
}

async function restoreAppConfig(): Promise<void> {
  // Unlike the reads above, these two are chained: load begins once the stored config is in place,
  // and is not called if hydrate rejects.
  await useAppConfigStore.getState().hydrate();
  await useAppConfigStore.getState().load();
}
