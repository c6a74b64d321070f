/*
 * Builds the settings tab: a header, then panels of rows, most of which open a screen of their own
 * through the main navigation. Rows that depend on the account, the device or the build decide for
 * themselves whether to render, so the screen lists them unconditionally and passes them nothing.
 * Each group takes `navigate` from its own hook, and no state is shared between the groups.
 */
import { useEffect, useState } from "react";
import { isVendorSetupRelevant } from "../../../calls/vendor/vendorSetup";
import { t } from "../../../foundation/i18n/translate";
import { useIsFocused } from "../../../platform/navigation";
import { premiumStatusLine } from "../../../profile/payments/premiumView";
import { usePremium } from "../../../profile/payments/usePremium";
import { useMainNavigation } from "../../../routes/routes";
import { SettingsPage } from "../../../uikit/frames/SettingsPage";
import { Divided, SettingsRow } from "../../../uikit/rows/settingsRows";
import {
  IconCamera,
  IconEye,
  IconMoon,
  IconShare,
  IconShield,
  IconSliders,
  IconSparkles,
  Panel,
  ScreenHeader,
} from "../../../uikit/UiKit";
import { diagnosticsMenuEnabled } from "./buildFlags";
import { ProfileRow } from "./ProfileRow";
import { shareApp } from "./shareApp";
import { UpdateAppRow } from "./UpdateAppRow";

export function SettingsScreen() {
  return (
    <>
      <ScreenHeader title={t("settings.title")} />
      <SettingsPage>
        <ProfileRow />
        <UpdateAppRow />
        <PremiumRow />
        <InterfaceGroup />
        <ProtectionGroup />
        <SystemGroup />
      </SettingsPage>
    </>
  );
}

function PremiumRow() {
  const { navigate } = useMainNavigation();
  // The hook is told whether this screen is focused, so its argument changes as the user leaves
  // the tab and comes back. It has to stay above the early return, because React needs the same
  // hooks in the same order on each render.
  const { view } = usePremium(useIsFocused());
  // Returning null here leaves out the whole panel, not just the row, so no empty frame remains.
  if (!view.visible) return null;
  return (
    <Panel>
      <SettingsRow
        Icon={IconSparkles}
        title={t("premium.title")}
        subtitle={premiumStatusLine(view)}
        chevron
        onPress={() => navigate("SettingsPremium")}
      />
    </Panel>
  );
}

function InterfaceGroup() {
  const { navigate } = useMainNavigation();
  return (
    <Panel label={t("settings.group.interface")}>
      <Divided>
        <SettingsRow
          Icon={IconMoon}
          title={t("settings.appearance.title")}
          chevron
          onPress={() => navigate("SettingsAppearance")}
        />

        <SettingsRow
          Icon={IconCamera}
          title={t("settings.chats.title")}
          chevron
          onPress={() => navigate("SettingsChats")}
        />
      </Divided>
    </Panel>
  );
}

function ProtectionGroup() {
  const { navigate } = useMainNavigation();
  return (
    <Panel>
      <Divided>
        <SettingsRow
          Icon={IconShield}
          title={t("settings.security.title")}
          chevron
          onPress={() => navigate("SettingsSecurity")}
        />
        <SettingsRow
          Icon={IconEye}
          title={t("settings.privacy.title")}
          chevron
          onPress={() => navigate("SettingsPrivacy")}
        />
      </Divided>
    </Panel>
  );
}

/**
 * The vendor and diagnostics rows come and go independently. The share row has no condition, so
 * this panel is never empty.
 */
function SystemGroup() {
  const { navigate } = useMainNavigation();
  const [needsVendorSetup, setNeedsVendorSetup] = useState(false);
  // Asked once per mount; until the answer is true, the row stays hidden. `void` makes the effect
  // return undefined, since React would otherwise be handed a promise where it expects a cleanup
  // function.
  useEffect(() => void isVendorSetupRelevant().then(setNeedsVendorSetup), []);
  return (
    <Panel label={t("settings.group.system")}>
      <Divided>
        {needsVendorSetup && (
          <SettingsRow
            Icon={IconShield}
            tone="cta"
            title={t("settings.backgroundCalls.title")}
            subtitle={t("settings.backgroundCalls.subtitle")}
            chevron
            onPress={() => navigate("VendorPermissions")}
          />
        )}
        {diagnosticsMenuEnabled() && (
          <SettingsRow
            Icon={IconSliders}
            title={t("settings.diag.title")}
            chevron
            onPress={() => navigate("SettingsDiagnostics")}
          />
        )}
        <SettingsRow Icon={IconShare} title={t("settings.share.title")} onPress={shareApp} />
      </Divided>
    </Panel>
  );
}
