/*
 * Holds the tables of the root stages and of the main stack: for each route its component, its
 * frame and, where it has one, the key of its title. Nearly all the screens are wrapped by
 * `lazyScreen`, so importing the tables does not run their modules. When such a route opens, its
 * importer loads the module and picks one named export, which the wrapper then draws.
 * `AuthNavigator`, `MainNavigator` and `IncomingCallScreen` are imported directly and load with
 * the tables. The order of the entries counts, since `entriesOf` hands them on as they are
 * written.
 */
import { IncomingCallScreen } from "../../../calls/screens/IncomingCallScreen";
import type { MainRoutes, StageRoutes } from "../../../routes/routes";
import { AuthNavigator } from "../AuthNavigator";
import type { Framed } from "../frames";
import { lazyScreen } from "../lazyScreen";
import { MainNavigator } from "../tabs/MainNavigator";
import type { RouteEntry } from "./routeEntry";

/**
 * Adds to the screen and title the fields that say how the stack presents the page: `frame` and,
 * on some entries, `fillsWindow`. The two are set independently: `LocationPicker` fills the window
 * as a "modal", `LocationView` does so under a "header", and `AvatarEdit` as a "lockedModal". The
 * title is optional in this type, and `Auth`, `Main` and both incoming call routes go without, so
 * code that reads an entry must cope with its absence.
 */
export type StackEntry = RouteEntry & Framed;

/**
 * Both this table and the next are keyed by route types, so a route without an entry does not
 * compile. Two modules serve both tables through different exports: `PinSetupScreen` gives
 * `PinSetupRequiredRoute` here in a "root" frame, and `PinSetupRoute` to the main stack as a
 * "lockedModal"; `PrimarySwitchScreen` is split in the same way. A change to either module
 * therefore reaches both places. In the main table, the names `Main` and `ChatThread` are also
 * written out as strings in `navigationRef.ts`, where `openTab` and `returnToThread` go back to
 * them, so a new name has to be carried over there.
 */
export const STAGE_ROUTES: Record<keyof StageRoutes, StackEntry> = {
  Auth: { screen: AuthNavigator, frame: "root" },
  PrimarySwitchQuarantine: {
    screen: lazyScreen(
      async () =>
        (await import("../../../security/primarySwitch/screens/PrimarySwitchScreen"))
          .PrimarySwitchQuarantineScreen,
    ),
    frame: "root",
    title: "screens.primarySwitch",
  },
  PinSetupRequired: {
    screen: lazyScreen(
      async () => (await import("../../../security/account/pin/PinSetupScreen")).PinSetupRequiredRoute,
    ),
    frame: "root",
    title: "security.pinTitle",
  },
};

/** The stack starts at the first. */
export const MAIN_ROUTES: Record<keyof MainRoutes, StackEntry> = {
  Main: { screen: MainNavigator, frame: "root" },
  PinSetup: {
    screen: lazyScreen(
      async () => (await import("../../../security/account/pin/PinSetupScreen")).PinSetupRoute,
    ),
    frame: "lockedModal",
    title: "security.pinTitle",
  },
  PasswordSetup: {
    screen: lazyScreen(
      async () => (await import("../../../security/account/proof/PasswordSetupScreen")).PasswordSetupScreen,
    ),
    frame: "modal",
    title: "security.passwordTitle",
  },
  DeleteAccount: {
    screen: lazyScreen(
      async () => (await import("../../../security/account/proof/DeleteAccountScreen")).DeleteAccountScreen,
    ),
    frame: "modal",
    title: "deleteAccount.title",
  },
  PhoneVerification: {
    screen: lazyScreen(
      async () =>
        (await import("../../../profile/phone/screen/PhoneVerificationScreen")).PhoneVerificationScreen,
    ),
    frame: "modal",
    title: "profile.phone.screen.enterTitle",
  },
  PhoneCountryPicker: {
    screen: lazyScreen(
      async () =>
        (await import("../../../profile/phone/number/PhoneCountryPickerScreen")).PhoneCountryPickerScreen,
    ),
    frame: "header",
    title: "profile.phone.screen.countryTitle",
  },
  Devices: {
    screen: lazyScreen(async () => (await import("../../../security/devices/DevicesScreen")).DevicesScreen),
    frame: "header",
    title: "screens.devices",
  },
  Profile: {
    screen: lazyScreen(async () => (await import("../../../profile/ProfileScreen")).ProfileScreen),
    frame: "headerOverHero",
    title: "profile.editTitle",
  },
  ChatThread: {
    screen: lazyScreen(async () => (await import("../../../thread/ChatThreadScreen")).ChatThreadScreen),
    frame: "bare",
    title: "screens.chatThread",
  },
  ServiceChat: {
    screen: lazyScreen(
      async () => (await import("../../../chats/service/ServiceChatScreen")).ServiceChatScreen,
    ),
    frame: "untitledHeader",
    title: "bootstrap.step.serviceChat",
  },
  LocationPicker: {
    screen: lazyScreen(
      async () => (await import("../../../location/screens/LocationPickerScreen")).LocationPickerScreen,
    ),
    frame: "modal",
    fillsWindow: true,
    title: "geo.view.title",
  },
  LiveLocationShare: {
    screen: lazyScreen(
      async () => (await import("../../../location/screens/LiveLocationShareSheet")).LiveLocationShareSheet,
    ),
    frame: "sheet",
    title: "geo.live.mapTitle",
  },
  LiveLocationMap: {
    screen: lazyScreen(
      async () => (await import("../../../location/screens/LiveLocationMapScreen")).LiveLocationMapScreen,
    ),
    frame: "header",
    fillsWindow: true,
    title: "geo.live.mapTitle",
  },
  LocationView: {
    screen: lazyScreen(
      async () => (await import("../../../location/screens/LocationViewScreen")).LocationViewScreen,
    ),
    frame: "header",
    fillsWindow: true,
    title: "geo.view.title",
  },
  ForwardPicker: {
    screen: lazyScreen(
      async () => (await import("../../../thread/forward/ForwardPickerScreen")).ForwardPickerScreen,
    ),
    frame: "header",
    title: "chats.forward.title",
  },
  SharePicker: {
    screen: lazyScreen(
      async () => (await import("../../../thread/share/SharePickerScreen")).SharePickerScreen,
    ),
    frame: "header",
    title: "share.pickChat",
  },
  CreateGroup: {
    screen: lazyScreen(
      async () => (await import("../../../chats/groups/CreateGroupScreen")).CreateGroupScreen,
    ),
    frame: "header",
    title: "chats.newGroup",
  },
  GroupInfo: {
    screen: lazyScreen(
      async () => (await import("../../../chats/groups/info/GroupInfoScreen")).GroupInfoScreen,
    ),
    frame: "header",
    title: "chats.groupInfo",
  },
  JoinGroup: {
    screen: lazyScreen(async () => (await import("../../../chats/groups/JoinGroupScreen")).JoinGroupScreen),
    frame: "header",
    title: "chats.joinByLink",
  },
  SharedMedia: {
    screen: lazyScreen(
      async () => (await import("../../../rendering/sharedMedia/SharedMediaScreen")).SharedMediaScreen,
    ),
    frame: "header",
    title: "sharedMedia.title",
  },
  UserCard: {
    screen: lazyScreen(async () => (await import("../../../chats/userCard/UserCardScreen")).UserCardScreen),
    frame: "header",
    title: "userCard.title",
  },
  BlockedUsers: {
    screen: lazyScreen(
      async () => (await import("../../../chats/blocked/BlockedUsersScreen")).BlockedUsersScreen,
    ),
    frame: "header",
    title: "screens.blockedUsers",
  },
  SettingsAppearance: {
    screen: lazyScreen(
      async () =>
        (await import("../../settings/appearance/SettingsAppearanceScreen")).SettingsAppearanceScreen,
    ),
    frame: "header",
    title: "settings.appearance.title",
  },
  SettingsSecurity: {
    screen: lazyScreen(
      async () =>
        (await import("../../../security/account/settings/SettingsSecurityScreen")).SettingsSecurityScreen,
    ),
    frame: "header",
    title: "settings.security.title",
  },
  SettingsPrivacy: {
    screen: lazyScreen(
      async () => (await import("../../settings/privacy/SettingsPrivacyScreen")).SettingsPrivacyScreen,
    ),
    frame: "header",
    title: "settings.privacy.title",
  },
  SettingsChats: {
    screen: lazyScreen(async () => (await import("../../settings/SettingsChatsScreen")).SettingsChatsScreen),
    frame: "header",
    title: "settings.chats.title",
  },
  SettingsPremium: {
    screen: lazyScreen(
      async () => (await import("../../settings/SettingsPremiumScreen")).SettingsPremiumScreen,
    ),
    frame: "header",
    title: "premium.title",
  },
  SettingsDiagnostics: {
    screen: lazyScreen(
      async () =>
        (await import("../../settings/diagnostics/SettingsDiagnosticsScreen")).SettingsDiagnosticsScreen,
    ),
    frame: "header",
    title: "settings.diag.title",
  },
  RestoreBackup: {
    screen: lazyScreen(
      async () => (await import("../../../security/backup/screens/RestoreBackupScreen")).RestoreBackupScreen,
    ),
    frame: "lockedModal",
    title: "backup.screenTitle",
  },
  PrimarySwitch: {
    screen: lazyScreen(
      async () =>
        (await import("../../../security/primarySwitch/screens/PrimarySwitchScreen")).PrimarySwitchScreen,
    ),
    frame: "modal",
    title: "screens.primarySwitch",
  },
  PrimarySwitchRequest: {
    screen: lazyScreen(
      async () =>
        (await import("../../../security/primarySwitch/screens/PrimarySwitchRequestScreen"))
          .PrimarySwitchRequestScreen,
    ),
    frame: "lockedModal",
    title: "screens.primarySwitch",
  },
  PrimarySwitchDenied: {
    screen: lazyScreen(
      async () =>
        (await import("../../../security/primarySwitch/screens/PrimarySwitchDeniedScreen"))
          .PrimarySwitchDeniedScreen,
    ),
    frame: "modal",
    title: "screens.primarySwitch",
  },
  LinkDevice: {
    screen: lazyScreen(
      async () => (await import("../../../security/link/screens/LinkDeviceScreen")).LinkDeviceScreen,
    ),
    frame: "header",
    title: "deviceLink.screenTitle",
  },
  AdminLogin: {
    screen: lazyScreen(
      async () => (await import("../../../security/adminLogin/AdminLoginScreen")).AdminLoginScreen,
    ),
    frame: "header",
    title: "adminLogin.screenTitle",
  },
  Backup: {
    screen: lazyScreen(
      async () => (await import("../../../security/backup/screens/BackupScreen")).BackupScreen,
    ),
    frame: "header",
    title: "backup.screenTitle",
  },
  NewRecoveryKey: {
    screen: lazyScreen(
      async () =>
        (await import("../../../security/backup/screens/NewRecoveryKeyScreen")).NewRecoveryKeyScreen,
    ),
    frame: "sheet",
    title: "backup.recoveryNewTitle",
  },
  Welcome: {
    screen: lazyScreen(async () => (await import("../../welcome/WelcomeScreen")).WelcomeScreen),
    frame: "modal",
    title: "welcome.title",
  },
  VendorPermissions: {
    screen: lazyScreen(
      async () => (await import("../../../calls/vendor/VendorPermissionsScreen")).VendorPermissionsScreen,
    ),
    frame: "header",
    title: "screens.backgroundCalls",
  },
  // This one is small, and a ring must not wait for its script. Both say by themselves who calls.
  IncomingCall: { screen: IncomingCallScreen, frame: "modal", fillsWindow: true },
  IncomingGroupCall: {
    screen: lazyScreen(
      async () => (await import("../../../calls/screens/IncomingGroupCallScreen")).IncomingGroupCallScreen,
    ),
    frame: "modal",
    fillsWindow: true,
  },
  AvatarEdit: {
    screen: lazyScreen(
      async () => (await import("../../../profile/avatar/AvatarEditScreen")).AvatarEditScreen,
    ),
    frame: "lockedModal",
    fillsWindow: true,
    title: "profile.photo",
  },
};
