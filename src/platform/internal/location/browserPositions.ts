import { PlatformError } from "../../nativeModule";
import { checkInBrowser } from "../browserPermissions";
import type { Fix, PositionSource } from "./records";

/** A page that has just loaded has no position of its own yet, but the browser may have one at hand. */
const LAST_KNOWN_WAIT_MS = 2000;

let latest: Fix | undefined;
let watches = 0;

function take({ coords: { latitude, longitude, accuracy, heading } }: GeolocationPosition): Fix {
  const direction = heading === null || Number.isNaN(heading) ? undefined : { heading };
  latest = { lat: latitude, lon: longitude, accuracy, ...direction };
  return latest;
}

function ask(options: PositionOptions): Promise<Fix> {
  return new Promise((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(
      (position) => resolve(take(position)),
      ({ message }) => reject(new PlatformError("NO_POSITION", message)),
      options,
    );
  });
}

export const browserPositions: PositionSource = {
  async current(timeoutMs) {
    // While a watch runs, a browser answers a call for a new position only once the device has moved.
    if (watches > 0 && latest) return latest;
    return ask({ enableHighAccuracy: true, timeout: timeoutMs, maximumAge: 0 });
  },

  async lastKnown() {
    if ((await checkInBrowser("ACCESS_FINE_LOCATION")) !== "granted") return undefined;
    return latest ?? ask({ timeout: LAST_KNOWN_WAIT_MS, maximumAge: Number.POSITIVE_INFINITY });
  },

  isEnabled: () => "geolocation" in navigator,

  watch(onFix, onRefused) {
    const id = navigator.geolocation.watchPosition(
      (position) => onFix(take(position)),
      // Any other error only means that there is no position just now, and the watch goes on.
      (error) => error.code === error.PERMISSION_DENIED && onRefused(),
      { enableHighAccuracy: true },
    );
    watches++;
    return () => {
      watches--;
      navigator.geolocation.clearWatch(id);
    };
  },
};
