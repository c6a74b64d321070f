/*
 * Shows one place on a full-page map, with a card that names it, gives the distance to it and
 * hands it to an external map app. The place comes from the route params, while the viewer's own
 * position is looked up once on mount and may stay null. Until it is there, both the user's dot
 * and the distance are left out, and the rest of the page works without them.
 */
import { useEffect, useState } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { formatCoords } from "../../foundation/format/coordinates";
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, spacing } from "../../foundation/theme";
import { Text } from "../../foundation/trackedToolkit";
import type { GeoPosition } from "../../platform/location";
import { useRouteParams } from "../../routes/routes";
import { TextButton } from "../../uikit/buttons/TextButton";
import { distanceMeters, formatDistance } from "../geoPoint";
import { currentPosition, lastKnownPosition } from "../live/locationBridge";
import { MapPin } from "../map/MapPin";
import { mapProvider, useMapStyleUrl } from "../map/mapProvider";
import { openInMaps } from "./externalMaps";
import { checkForegroundLocation } from "./locationPermissions";
import { MapCard, MapPage } from "./MapPage";

const PLACE_ZOOM = 15;
const PIN_SIZE = 44;
/**
 * Fractions of the marker's width and height: the middle of the bottom edge rests on the
 * coordinate, not the centre of the 44-point pin.
 */
const PIN_TIP = { x: 0.5, y: 1 };

export function LocationViewScreen() {
  const { location } = useRouteParams<"LocationView">();
  const styles = useStyles();
  const { GeoMap, GeoMarker, GeoUserDot } = mapProvider();
  const own = usePositionIfAllowed();

  return (
    <MapPage>
      <GeoMap styleUrl={useMapStyleUrl()} initialCenter={location} initialZoom={PLACE_ZOOM}>
        {own && <GeoUserDot point={own} accuracyMeters={own.accuracy} />}
        <GeoMarker point={location} anchor={PIN_TIP}>
          <MapPin size={PIN_SIZE} />
        </GeoMarker>
      </GeoMap>
      <MapCard style={styles.card}>
        <Text style={styles.address}>{location.address || formatCoords(location)}</Text>
        {own && (
          <Text style={styles.distance}>
            {t("geo.view.distance", { d: formatDistance(distanceMeters(own, location)) })}
          </Text>
        )}
        <TextButton
          title={t("geo.view.openIn")}
          onPress={() => openInMaps(location, location.address)}
          style={styles.open}
        />
      </MapCard>
    </MapPage>
  );
}

/** Looking at somebody's place is no reason to ask for the permission. */
function usePositionIfAllowed(): GeoPosition | null {
  const [known, setKnown] = useState<GeoPosition | null>(null);
  const [fresh, setFresh] = useState<GeoPosition | null>(null);

  // Both lookups start together and each stores its own answer, so a quick last known position can
  // be shown while the current one is still being sought. A failure in one does not stop the other
  // from being stored.
  useEffect(() => {
    async function locate(): Promise<void> {
      if ((await checkForegroundLocation()) !== "granted") return;
      await Promise.all([lastKnownPosition().then(setKnown), currentPosition().then(setFresh)]);
    }
    bestEffort(locate(), "[geo] не удалось определить местоположение:");
  }, []);

  // The current position wins in whichever order the two arrive, and a null from it leaves the
  // last known one in place.
  return fresh ?? known;
}

const useStyles = makeStyles(({ colors }) => ({
  card: { paddingTop: spacing.lg, paddingHorizontal: spacing.lg },
  address: { fontSize: fontSize.md, lineHeight: lineHeight.md, color: colors.ink },
  distance: { fontSize: fontSize.sm, lineHeight: lineHeight.sm, color: colors.inkSecondary },
  open: { alignSelf: "flex-start" },
}));
