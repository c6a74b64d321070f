import { useState } from "react";
import { extractApiError } from "../../foundation/errors/apiError";
import { StayOverError } from "../../foundation/errors/stayOverError";
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, Alert, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { useMainNavigation, useRouteParams } from "../../routes/routes";
import { Backdrop } from "../../uikit/modals/Backdrop";
import { SheetItem } from "../../uikit/modals/SheetItem";
import { IconClock, IconClose } from "../../uikit/UiKit";
import { shareLiveLocation } from "../live/liveSharing";
import {
  ensureBackgroundLocationIos,
  ensureForegroundLocation,
  openLocationSettings,
} from "./locationPermissions";
import { MapCard } from "./MapPage";

const DIMMED = "rgba(0, 0, 0, 0.35)";

const PERIODS = [
  { minutes: 30, label: "geo.live.period.30m" },
  { minutes: 60, label: "geo.live.period.1h" },
  { minutes: 120, label: "geo.live.period.2h" },
] as const;

export function LiveLocationShareSheet() {
  const { conversationId, peerUserId } = useRouteParams<"LiveLocationShare">();
  const navigation = useMainNavigation();
  const { colors } = useTheme();
  const styles = useStyles();
  const [isBusy, setBusy] = useState(false);

  /** The picker has done its job too, when the sheet was opened from there. */
  function leave(): void {
    if (!navigation.isFocused()) return;
    const isOverPicker = navigation.getState().routes.at(-2)?.name === "LocationPicker";
    navigation.pop(isOverPicker ? 2 : 1);
  }

  async function share(minutes: number): Promise<void> {
    setBusy(true);
    try {
      const permission = await ensureForegroundLocation();
      if (permission === "blocked") await openLocationSettings();
      if (permission !== "granted") return;
      await ensureBackgroundLocationIos();
      await shareLiveLocation(conversationId, peerUserId, minutes);
      leave();
    } catch (error) {
      if (!(error instanceof StayOverError)) Alert.alert(extractApiError(error, t("geo.live.failed")));
    } finally {
      setBusy(false);
    }
  }

  return (
    <View style={styles.window}>
      <Backdrop color={DIMMED} onPress={() => isBusy || navigation.goBack()} />
      <MapCard>
        <Text style={styles.warning}>{t("geo.live.warning")}</Text>
        {PERIODS.map(({ minutes, label }) => (
          <SheetItem
            key={minutes}
            Icon={IconClock}
            label={t(label)}
            disabled={isBusy}
            onPress={() => share(minutes)}
          />
        ))}
        <SheetItem
          Icon={IconClose}
          label={t("common.cancel")}
          disabled={isBusy}
          onPress={() => navigation.goBack()}
        />
        {isBusy && (
          <View style={[StyleSheet.absoluteFill, styles.spinner]}>
            <ActivityIndicator color={colors.brand} />
          </View>
        )}
      </MapCard>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  window: { flex: 1, justifyContent: "flex-end" },
  warning: {
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.lg,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
    color: colors.inkSecondary,
  },
  spinner: { alignItems: "center", justifyContent: "center", pointerEvents: "none" },
}));
