import { type ReactNode, useRef, useState } from "react";
import { sendLocationMessage } from "../../engine/chatEngine";
import { alertFailure } from "../../foundation/errors/alertFailure";
import { formatCoords } from "../../foundation/format/coordinates";
import { t } from "../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  lineHeight,
  makeStyles,
  radius,
  spacing,
  useTheme,
} from "../../foundation/theme";
import { ActivityIndicator, Pressable, Text, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { closeScreen, useMainNavigation, useRouteParams } from "../../routes/routes";
import { TextButton } from "../../uikit/buttons/TextButton";
import type { GeoPoint } from "../geoPoint";
import { EarthIcon } from "../live/EarthIcon";
import { useLiveLocationStore } from "../live/liveLocationStore";
import type { GeoMapHandle } from "../map/MapLibreMap";
import { CentrePin, MapPin } from "../map/MapPin";
import { mapProvider, useMapStyleUrl } from "../map/mapProvider";
import { openLocationSettings } from "./locationPermissions";
import { MapCard, MapPage } from "./MapPage";
import { useAddress } from "./useAddress";
import { type OwnFixState, useOwnFix } from "./useOwnFix";

const OWN_FIX_ZOOM = 15;
const PIN_SIZE = 44;

/** Sends the own position, or the place that the user has moved under the pin. */
export function LocationPickerScreen() {
  const { conversationId, peerUserId, replyTo } = useRouteParams<"LocationPicker">();
  const navigation = useMainNavigation();
  const styles = useStyles();
  const { GeoMap, GeoUserDot } = mapProvider();
  const map = useRef<GeoMapHandle>(null);
  const [chosen, setChosen] = useState<GeoPoint>();
  const [isSending, setSending] = useState(false);
  const own = useOwnFix((fix) => chosen ?? map.current?.centerOn(fix, OWN_FIX_ZOOM));
  const { fix } = own;
  const target = chosen ?? fix;
  const address = useAddress(target);
  const hasSession = useLiveLocationStore((state) => state.sessions[conversationId] !== undefined);

  function returnTo(point: GeoPoint): void {
    setChosen(undefined);
    map.current?.centerOn(point, OWN_FIX_ZOOM);
  }

  async function send(): Promise<void> {
    if (!target) return;
    const accuracy = !chosen && fix ? Math.round(fix.accuracy) : undefined;
    const location = { lat: target.lat, lon: target.lon, accuracy, address };
    setSending(true);
    try {
      await sendLocationMessage(conversationId, peerUserId ?? undefined, location, replyTo);
      closeScreen(navigation);
    } catch (error) {
      console.warn("[geo] отправка точки не удалась:", error);
      setSending(false);
      alertFailure(error, t("chats.commandFailed"));
    }
  }

  return (
    <MapPage>
      <GeoMap ref={map} styleUrl={useMapStyleUrl()} onRegionChange={({ center }) => setChosen(center)}>
        {fix && <GeoUserDot point={fix} accuracyMeters={fix.accuracy} />}
      </GeoMap>
      <CentrePin size={PIN_SIZE} />
      <TopControls hint={hintFor(own)} onCancel={() => navigation.goBack()} />
      <MapCard>
        {fix && (
          <TextButton title={t("geo.picker.whereAmI")} onPress={() => returnTo(fix)} style={styles.side} />
        )}
        {own.failed && !target && (
          <TextButton title={t("geo.picker.retry")} onPress={own.retry} style={styles.side} />
        )}
        <Row
          icon={<MapPin size={24} />}
          title={chosen ? t("geo.picker.sendPlace") : titleOfOwn(own)}
          detail={target && (address ?? formatCoords(target))}
          isMuted={!target}
          isBusy={isSending || (own.permission === "granted" && !target && !own.failed)}
          onPress={target && !isSending ? send : undefined}
        />
        <Row
          icon={<EarthIcon pulse />}
          title={t(hasSession ? "geo.live.join" : "geo.live.start")}
          onPress={() => navigation.navigate("LiveLocationShare", { conversationId, peerUserId })}
        />
      </MapCard>
    </MapPage>
  );
}

function hintFor({ permission, servicesOn }: OwnFixState): string | undefined {
  if (permission && permission !== "granted") return t("geo.picker.allowAccess");
  return servicesOn ? undefined : t("geo.picker.enableGps");
}

function titleOfOwn({ fix, failed, permission = "granted" }: OwnFixState): string {
  if (fix) return t("geo.picker.sendMine", { n: Math.round(fix.accuracy) });
  // Without the permission nothing is being looked for.
  return t(failed || permission !== "granted" ? "geo.picker.failed" : "geo.picker.locating");
}

function TopControls({ hint, onCancel }: { hint?: string; onCancel(): void }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.top, { top: top + spacing.md }]}>
      <TextButton title={t("common.cancel")} onPress={onCancel} style={styles.cancel} />
      {hint && (
        <Pressable accessibilityRole="button" onPress={openLocationSettings} style={styles.banner}>
          <Text style={styles.bannerText}>{hint}</Text>
        </Pressable>
      )}
    </View>
  );
}

interface RowProps {
  icon: ReactNode;
  title: string;
  detail?: string;
  isMuted?: boolean;
  isBusy?: boolean;
  /** Without it the row is disabled. */
  onPress?(): unknown;
}

function Row({ icon, title, detail, isMuted, isBusy, onPress }: RowProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      disabled={!onPress}
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <View style={styles.icon}>{icon}</View>
      <View style={styles.texts}>
        <Text style={[styles.title, isMuted && styles.muted]}>{title}</Text>
        {detail && (
          <Text numberOfLines={1} style={styles.detail}>
            {detail}
          </Text>
        )}
      </View>
      {isBusy && <ActivityIndicator color={colors.brand} />}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  top: {
    position: "absolute",
    left: spacing.md,
    right: spacing.md,
    gap: spacing.sm,
    pointerEvents: "box-none",
  },
  cancel: {
    alignSelf: "flex-start",
    paddingHorizontal: spacing.lg,
    borderRadius: radius.pill,
    backgroundColor: colors.surface,
  },
  banner: { padding: spacing.md, borderRadius: radius.md, backgroundColor: colors.pendingBg },
  bannerText: {
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
    fontWeight: fontWeight.medium,
    textAlign: "center",
    color: colors.pendingText,
  },
  side: { alignSelf: "flex-end", paddingHorizontal: spacing.lg },
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.sm,
    minHeight: 56,
    paddingVertical: spacing.xs,
    paddingLeft: spacing.sm,
    paddingRight: spacing.lg,
  },
  pressed: { opacity: 0.6 },
  icon: { width: 44, alignItems: "center" },
  texts: { flex: 1 },
  title: { fontSize: fontSize.md, lineHeight: lineHeight.md, color: colors.ink },
  muted: { color: colors.muted },
  detail: { fontSize: fontSize.sm, lineHeight: lineHeight.sm, color: colors.inkSecondary },
}));
