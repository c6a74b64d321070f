import { type RefObject, useEffect, useMemo, useRef, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { useAuthorName } from "../../chats/contacts/useAuthorName";
import { conversationSubscription } from "../../engine/realtime/subscriptions";
import { bestEffort } from "../../foundation/async/bestEffort";
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { ScrollView, Text, useWindowDimensions } from "../../foundation/trackedToolkit";
import { useIsFocused } from "../../platform/navigation";
import { useMainNavigation, useRouteParams } from "../../routes/routes";
import { useMyUserId } from "../../session/account/myUserId";
import { TextButton } from "../../uikit/buttons/TextButton";
import type { GeoPoint } from "../geoPoint";
import type { LiveSessionShare } from "../live/liveSession";
import { stopLiveLocation } from "../live/liveSharing";
import { activeShares, isMineHere, shareKey, splitMarkers } from "../live/rules";
import { useLiveLocation } from "../live/useLiveLocation";
import type { GeoMapHandle } from "../map/MapLibreMap";
import { mapProvider, useMapStyleUrl } from "../map/mapProvider";
import { MapCard, MapPage } from "./MapPage";
import { SharerMarker, SharerRow } from "./sharers";
import { useKnownPosition } from "./useKnownPosition";

/** Makes up for points that the hub did not bring. */
export const LIVE_FALLBACK_POLL_MS = 30_000;

const HOLDER = "liveMap";
const SHARER_ZOOM = 16;
const SHEET_SHARE_OF_HEIGHT = 0.45;
const NOBODY: readonly LiveSessionShare[] = [];

/** Shows everybody who shares a position in one conversation, and closes when the last of them has stopped. */
export function LiveLocationMapScreen() {
  const { conversationId, peerUserId: givenPeerId } = useRouteParams<"LiveLocationMap">();
  const navigation = useMainNavigation();
  const isFocused = useIsFocused();
  const { colors } = useTheme();
  const styles = useStyles();
  const { GeoMap, GeoMarker, GeoClusterLayer } = mapProvider();
  const map = useRef<GeoMapHandle>(null);

  const title = useChatStore((state) => state.conversations[conversationId]?.title ?? "");
  const peerUserId = useChatStore(
    (state) => givenPeerId ?? state.conversations[conversationId]?.peerUserId ?? null,
  );
  const nameOf = useAuthorName(conversationId, title);
  const userId = useMyUserId();
  const { session, wasRefreshed, now, myDeviceId } = useLiveLocation(
    conversationId,
    isFocused ? LIVE_FALLBACK_POLL_MS : undefined,
  );
  const shares = useMemo(() => activeShares(session?.shares ?? [], now), [session, now]);
  const mineHere = shares.find((share) => isMineHere(share, { userId, deviceId: myDeviceId }));
  const known = useKnownPosition();
  const own = mineHere?.snapshot ?? known;
  const { avatars, clustered } = useMemo(
    () => splitMarkers(shares, { userId, point: own }),
    [shares, userId, own],
  );
  // Points come only while the chat is open, so until the server has answered, a sharer may be missing or long gone.
  const isOver = useFirstFit(map, wasRefreshed ? shares : NOBODY, own) && shares.length === 0;

  useEffect(() => {
    if (!isFocused) return;
    conversationSubscription.acquire(conversationId, HOLDER);
    return () => conversationSubscription.release(HOLDER);
  }, [isFocused, conversationId]);

  useEffect(() => {
    if (isOver && isFocused) navigation.goBack();
  }, [isOver, isFocused, navigation]);

  const centerOn = (point: GeoPoint, zoom = SHARER_ZOOM) => map.current?.centerOn(point, zoom);

  return (
    <MapPage>
      <GeoMap ref={map} styleUrl={useMapStyleUrl()}>
        <GeoClusterLayer
          points={clustered.map((share) => ({ id: shareKey(share), point: share.snapshot }))}
          color={colors.brand}
          textColor={colors.onAccent}
          onClusterPress={centerOn}
        />
        {avatars.map((share) => (
          <GeoMarker key={shareKey(share)} point={share.snapshot}>
            <SharerMarker share={share} name={nameOf(share.userId)} now={now} />
          </GeoMarker>
        ))}
      </GeoMap>
      <MapCard style={styles.sheet}>
        {session?.keyMissing && <Text style={styles.note}>{t("geo.live.gettingAccess")}</Text>}
        <ScrollView>
          {shares.map((share) => (
            <SharerRow
              key={shareKey(share)}
              share={share}
              name={nameOf(share.userId)}
              now={now}
              own={own}
              isMine={share === mineHere}
              onShow={centerOn}
            />
          ))}
        </ScrollView>
        <Action
          sharesFrom={
            mineHere ? "here" : shares.some((share) => share.userId === userId) ? "elsewhere" : undefined
          }
          onStop={() => bestEffort(stopLiveLocation(conversationId), "[live] stop не удался:")}
          onJoin={() => navigation.navigate("LiveLocationShare", { conversationId, peerUserId })}
        />
      </MapCard>
    </MapPage>
  );
}

interface ActionProps {
  sharesFrom?: "here" | "elsewhere";
  onStop(): void;
  onJoin(): void;
}

function Action({ sharesFrom, onStop, onJoin }: ActionProps) {
  const styles = useStyles();
  if (sharesFrom === "here") return <TextButton destructive title={t("geo.live.stop")} onPress={onStop} />;
  if (sharesFrom === "elsewhere") return <Text style={styles.note}>{t("geo.live.bar.otherDevice")}</Text>;
  return <TextButton title={t("geo.live.join")} onPress={onJoin} />;
}

/** Brings everybody into view once, and tells whether it has. After that only the user moves the camera. */
function useFirstFit(
  map: RefObject<GeoMapHandle | null>,
  shares: readonly LiveSessionShare[],
  own: GeoPoint | null | undefined,
): boolean {
  const [isFitted, setFitted] = useState(false);
  const { height } = useWindowDimensions();

  useEffect(() => {
    const points = shares.flatMap(({ snapshot }) => snapshot ?? []);
    if (isFitted || points.length === 0 || own === undefined) return;
    setFitted(true);
    const padding = { top: 80, right: 60, bottom: height * SHEET_SHARE_OF_HEIGHT + 40, left: 60 };
    map.current?.fitPoints(own ? [...points, own] : points, padding);
  }, [map, isFitted, shares, own, height]);

  return isFitted;
}

const useStyles = makeStyles(({ colors }) => ({
  sheet: { maxHeight: `${SHEET_SHARE_OF_HEIGHT * 100}%` },
  note: {
    padding: spacing.md,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
    textAlign: "center",
    color: colors.inkSecondary,
  },
}));
