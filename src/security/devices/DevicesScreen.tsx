/*
 * Shows the account's devices from the devices store and lets the user end sessions or link
 * another device. Opening the screen starts a read of the list, and pulling it down starts
 * another. A card's button leads to end, which opens LogoutSheet for this device and a
 * confirmation for another one. On a linked device the header with linking and the mass sign-out
 * is left out.
 */
import { useEffect, useState } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { untilDone } from "../../foundation/async/retries";
import { t } from "../../foundation/i18n/translate";
import { spacing, useTheme } from "../../foundation/theme";
import {
  ActivityIndicator,
  FlatList,
  RefreshControl,
  StyleSheet,
  View,
} from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useMainNavigation } from "../../routes/routes";
import { useAuthStore } from "../../session/account/authStore";
import { Note } from "../../uikit/forms/Note";
import { SettingsRow } from "../../uikit/rows/settingsRows";
import { IconLogout, Panel, PrimaryButton } from "../../uikit/UiKit";
import type { DeviceAuthorization } from "../../wire/account";
import { canUseAdminConsole } from "../adminLogin/adminCodes";
import { DeviceCard } from "./DeviceCard";
import { confirmEndOtherSessions, confirmEndSession, loadDevices } from "./deviceActions";
import { canEndSession, canLinkDevices } from "./deviceRules";
import { useDevicesStore } from "./devicesStore";
import { LogoutSheet } from "./LogoutSheet";

export function DevicesScreen() {
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const { items, loading, refreshing, loaded } = useDevicesStore();
  const isLinked = useAuthStore((state) => state.linked);
  const [isLogoutOpen, setLogoutOpen] = useState(false);

  // On a first visit the plain load raises the loading flag, and the silent refresh joins that
  // run. On a later visit only the silent refresh runs, so the old list stays on screen meanwhile.
  // The state is read through getState, which lets the effect run on mount without depending on
  // rendered values. The function returned by untilDone serves as the cleanup.
  useEffect(() => {
    const { loaded, refresh } = useDevicesStore.getState();
    if (!loaded) void loadDevices();
    // A list from the start of the app lacks what came later, such as this phone's own push token.
    return untilDone(() => refresh({ silent: true }), "[devices] список не прочитан:");
  }, []);

  // This device goes to the sheet because its sign-out has a choice that the others lack: to keep
  // or to wipe the local data.
  function end(device: DeviceAuthorization): void {
    if (device.isCurrent) setLogoutOpen(true);
    else confirmEndSession(device);
  }

  function signOut(wipeData: boolean): void {
    setLogoutOpen(false);
    bestEffort(useAuthStore.getState().clearAuth({ wipeData }));
  }

  // The store raises loading only until a list has been read once. Later loads raise refreshing
  // instead, so the list and an open sheet stay mounted.
  if (loading) return <ActivityIndicator size="large" color={colors.brand} style={styles.fill} />;
  return (
    <>
      <FlatList
        data={items}
        keyExtractor={({ deviceId }) => deviceId}
        renderItem={({ item }) => (
          <DeviceCard device={item} onAction={canEndSession(item, isLinked) ? () => end(item) : undefined} />
        )}
        ListHeaderComponent={isLinked ? undefined : <Actions canLink={canLinkDevices(items, loaded)} />}
        ListEmptyComponent={
          <Note style={styles.empty}>{t(loaded ? "devices.empty" : "devices.loadFailed")}</Note>
        }
        refreshControl={<RefreshControl refreshing={refreshing} onRefresh={() => loadDevices()} />}
        style={styles.fill}
        contentContainerStyle={{ paddingBottom: bottom + spacing.xl }}
      />
      <LogoutSheet visible={isLogoutOpen} onCancel={() => setLogoutOpen(false)} onConfirm={signOut} />
    </>
  );
}

/**
 * The admin hint sits inside the linking block, so an admin whose device may not link sees
 * neither. The mass sign-out does not depend on canLink.
 */
function Actions({ canLink }: { canLink: boolean }) {
  const navigation = useMainNavigation();
  const isAdmin = useAuthStore((state) => canUseAdminConsole(state.user?.role));
  return (
    <>
      {canLink && (
        <View style={styles.linking}>
          <PrimaryButton title={t("devices.linkDevice")} onPress={() => navigation.navigate("LinkDevice")} />
          <Note>{t("devices.linkDeviceHint")}</Note>
          {isAdmin && <Note>{t("devices.adminConsoleHint")}</Note>}
        </View>
      )}
      <Panel>
        <SettingsRow
          Icon={IconLogout}
          tone="danger"
          title={t("devices.logoutEverywhere")}
          subtitle={t("devices.exceptThis")}
          onPress={confirmEndOtherSessions}
        />
      </Panel>
    </>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  linking: { gap: spacing.sm, marginHorizontal: spacing.lg, marginTop: spacing.md, marginBottom: spacing.xs },
  empty: { margin: spacing.xl },
});
