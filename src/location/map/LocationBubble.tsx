/*
 * Draws a message's place as a card with a still map, a pin and the address, and opens the full
 * view on a press. The map picture comes from the snapshot cache at once if it is known there, and
 * otherwise from a request made in an effect. Until a picture arrives, the pin stands on the plain
 * background of the map box.
 */
import { useEffect, useMemo, useState } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { bestEffort } from "../../foundation/async/bestEffort";
import { formatCoords } from "../../foundation/format/coordinates";
import { fontSize, lineHeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Image, PixelRatio, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import type { KindBubbleProps } from "../../rendering/bubbles/bubbleProps";
import { BubbleFooter } from "../../rendering/bubbles/parts/BubbleFooter";
import { NEUTRAL_CARD_WIDTH, NeutralCard } from "../../rendering/bubbles/parts/frames";
import { useMainNavigation } from "../../routes/routes";
import type { GeoPoint } from "../geoPoint";
import { cachedLocationSnapshot, locationSnapshot, type SnapshotKey } from "./locationSnapshot";
import { CentrePin } from "./MapPin";
import { useMapStyleUrl } from "./mapProvider";

/**
 * The width serves only to size the requested picture; on the screen the picture fills its box.
 */
const MAP_WIDTH = NEUTRAL_CARD_WIDTH;
const MAP_HEIGHT = 140;
const PIN_SIZE = 36;

export function LocationBubble({ message, statusGlyph, chips, onLongPress }: KindBubbleProps) {
  const { location, sentAt } = message;
  const { colors } = useTheme();
  const styles = useStyles();
  const navigation = useMainNavigation();
  // This return must stay below the hooks, since React needs the same hooks in the same order at
  // each render.
  if (!location) return null;
  return (
    <NeutralCard
      testID="location-bubble"
      onPress={() => navigation.navigate("LocationView", { location })}
      onLongPress={onLongPress}
      style={styles.card}
    >
      <View style={styles.map}>
        <MapPicture message={message} place={location} />
        <CentrePin size={PIN_SIZE} />
      </View>
      <View style={styles.footer}>
        <Text numberOfLines={2} style={styles.address}>
          {location.address || formatCoords(location)}
        </Text>
        <BubbleFooter meta={{ sentAt, statusGlyph, color: colors.muted }} reactions={chips} />
      </View>
    </NeutralCard>
  );
}

function MapPicture({ message, place: { lat, lon } }: { message: ChatMessage; place: GeoPoint }) {
  const { conversationId, senderId, msgId } = message;
  const isDark = useTheme().scheme === "dark";
  // The identity of this object matters: the effect depends on it, and an answer is matched to it
  // with ===. An object made anew at each render would restart the effect each time and disown the
  // answer already received.
  const key = useMemo(
    () => ({ conversationId, senderId, msgId, isDark }),
    [conversationId, senderId, msgId, isDark],
  );
  const styleUrl = useMapStyleUrl();
  // The list uses a row again for another message, so an answer is kept together with what it was for.
  const [answer, setAnswer] = useState<{ key: SnapshotKey; uri: string | null }>();
  // Read at each render, so a picture already finished shows in the first frame.
  const cached = cachedLocationSnapshot(key, styleUrl);

  useEffect(() => {
    // Without a style there is nothing to draw with; the effect runs again once the URL is there.
    if (!styleUrl || cached) return;
    let isWanted = true;
    // The renderer wants real pixels: a height of 140 points on a screen of ratio 3 asks for 420.
    const inPixels = (points: number) => Math.round(points * PixelRatio.get());
    const picture = locationSnapshot(key, styleUrl, { lat, lon }, inPixels(MAP_WIDTH), inPixels(MAP_HEIGHT));
    bestEffort(
      picture.then((uri) => isWanted && setAnswer({ key, uri })),
      "[map] снимок карты не удался:",
    );
    // The request itself goes on and can still fill the cache; only its answer is no longer taken
    // over by this row.
    return () => {
      isWanted = false;
    };
  }, [key, styleUrl, cached, lat, lon]);

  // When the row passes to another message, the key changes in that same render, so the old
  // picture is gone at once, before the new answer comes.
  const uri = cached ?? (answer?.key === key ? answer.uri : null);
  return uri ? <Image testID="map-picture" source={{ uri }} style={StyleSheet.absoluteFill} /> : null;
}

const useStyles = makeStyles(({ colors }) => ({
  card: { overflow: "hidden" },
  map: { height: MAP_HEIGHT, backgroundColor: colors.surfaceMuted },
  footer: { paddingTop: spacing.sm, paddingBottom: spacing.xs, paddingHorizontal: spacing.md },
  address: { fontSize: fontSize.sm, lineHeight: lineHeight.sm, color: colors.ink },
}));
