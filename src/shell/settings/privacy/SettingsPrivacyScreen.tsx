/*
 * Lays out the privacy page as one divided panel. The rows for devices and blocked users only
 * navigate, while the last-seen and contact sync rows bring their own state and server calls, so
 * nothing needs to be passed to them.
 */
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet } from "../../../foundation/trackedToolkit";
import { useMainNavigation } from "../../../routes/routes";
import { SettingsPage } from "../../../uikit/frames/SettingsPage";
import { Divided, SettingsRow } from "../../../uikit/rows/settingsRows";
import { IconDevice, IconShield, Panel, TextLinks } from "../../../uikit/UiKit";
import { legalDocLinks } from "../../auth/legal/legalDocs";
import { ContactSyncRow } from "./ContactSyncRow";
import { LastSeenRow } from "./LastSeenRow";

export function SettingsPrivacyScreen() {
  return (
    <SettingsPage>
      <PrivacyPanel />
    </SettingsPage>
  );
}

/**
 * Navigation targets are route names, so "Devices" and "BlockedUsers" must exist among the main
 * routes.
 */
function PrivacyPanel() {
  const { navigate } = useMainNavigation();
  // The list of legal documents may be empty; the links are then left out altogether, so that no
  // empty block stands at the panel's end.
  const links = legalDocLinks();
  return (
    <Panel>
      <Divided>
        <SettingsRow
          Icon={IconDevice}
          title={t("settings.devices.title")}
          subtitle={t("settings.devices.subtitle")}
          chevron
          onPress={() => navigate("Devices")}
        />
        <LastSeenRow />
        <SettingsRow
          Icon={IconShield}
          tone="danger"
          title={t("settings.blocked.title")}
          subtitle={t("settings.blocked.subtitle")}
          chevron
          onPress={() => navigate("BlockedUsers")}
        />
        <ContactSyncRow />
        {links.length > 0 && <TextLinks links={links} style={styles.links} />}
      </Divided>
    </Panel>
  );
}

const styles = StyleSheet.create({ links: { marginBottom: spacing.md, marginHorizontal: spacing.lg } });
