import { useEffect, useState } from "react";
import { setTimer } from "../../platform/clock";
import { useLanguageStore } from "../../session/language/languageStore";
import type { GeoPoint } from "../geoPoint";
import { reverseGeocode } from "../live/locationBridge";

/** The map has to rest this long before its place is looked up. */
const LOOK_UP_AFTER_MS = 600;

/** An address is given only with the very point that it was found for. */
export function useAddress(point: GeoPoint | undefined): string | undefined {
  const language = useLanguageStore((state) => state.resolved);
  const [found, setFound] = useState<{ point: GeoPoint; language: string; address: string }>();

  useEffect(() => {
    if (!point) return;
    let isWanted = true;
    const lookUp = async () => {
      const address = await reverseGeocode(point, language);
      if (address && isWanted) setFound({ point, language, address });
    };
    const cancel = setTimer(() => void lookUp(), LOOK_UP_AFTER_MS);
    return () => {
      isWanted = false;
      cancel();
    };
  }, [point, language]);

  return found && found.point === point && found.language === language ? found.address : undefined;
}
