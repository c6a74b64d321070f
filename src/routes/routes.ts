// This folder names every screen and its parameters, so that a feature can open another without importing the
// shell.

import type { MessageRef } from "../chatdata/model/message";
import type { MessageLocation, ReplyRef } from "../content/envelope/payloads";
import {
  CommonActions,
  type NavigatorScreenParams,
  type RouteProp,
  type StackNavigationProp,
  useNavigation,
  useRoute,
} from "../platform/navigation";
import type { PinFlowMode } from "../session/pin/pinFlow";
import type { SignInRoutes } from "../session/signIn/signInNavigation";
import type { TokenOrCode } from "../wire/linking";
import type { PrimarySwitchDenial } from "../wire/primarySwitch";

export type TabRoutes = {
  Chats: undefined;
  Contacts: undefined;
  Calls: undefined;
  Settings: undefined;
};

export type AuthRoutes = SignInRoutes & {
  Login: undefined;
  LinkThisDevice: undefined;
  SignUpCode: undefined;
  RecoveryPassword: undefined;
  RecoveryPin: undefined;
};

export interface ChatThreadParams {
  /** A draft id stands for a direct chat that does not exist yet. */
  conversationId: string;
  title: string;
  startSearch?: boolean;
  /** For a thread that is open already: any other starts at the first unread message by itself. */
  showUnread?: boolean;
  focusMessage?: MessageRef & { sentAt: number };
  replyTo?: MessageRef;
  /** The thread takes over what another app has shared. */
  claimShareDraft?: boolean;
}

/** The peer is null in a group. */
type Recipients = { conversationId: string; peerUserId: string | null };

/** The stack of a signed-in user. */
export type MainRoutes = {
  Main: NavigatorScreenParams<TabRoutes> | undefined;
  PinSetup: { mode: PinFlowMode };
  PasswordSetup: undefined;
  DeleteAccount: undefined;
  PhoneVerification: { country?: string } | undefined;
  PhoneCountryPicker: { selected: string };
  Devices: undefined;
  Profile: undefined;
  ChatThread: ChatThreadParams;
  ServiceChat: undefined;
  LocationPicker: Recipients & { replyTo?: ReplyRef };
  LiveLocationShare: Recipients;
  LiveLocationMap: { conversationId: string; peerUserId?: string | null };
  LocationView: { location: MessageLocation };
  ForwardPicker: { sourceConversationId: string; addresses: MessageRef[] };
  SharePicker: undefined;
  CreateGroup: undefined;
  GroupInfo: { conversationId: string };
  JoinGroup: undefined;
  SharedMedia: { conversationId: string; title: string; category?: "media" | "files" | "links" };
  UserCard: { userId: string };
  BlockedUsers: undefined;
  SettingsAppearance: undefined;
  SettingsSecurity: undefined;
  SettingsPrivacy: undefined;
  SettingsChats: undefined;
  SettingsPremium: undefined;
  SettingsDiagnostics: undefined;
  RestoreBackup: undefined;
  PrimarySwitch: undefined;
  PrimarySwitchRequest: undefined;
  PrimarySwitchDenied: { denied: PrimarySwitchDenial };
  LinkDevice: undefined;
  AdminLogin: TokenOrCode;
  Backup: undefined;
  NewRecoveryKey: undefined;
  Welcome: undefined;
  VendorPermissions: { missedFrom?: string } | undefined;
  IncomingCall: undefined;
  IncomingGroupCall: undefined;
  AvatarEdit: { uri: string; conversationId?: string; target?: "mood"; moodKind?: string };
};

/** Each of these is the only route for as long as its stage lasts. */
export type StageRoutes = {
  Auth: NavigatorScreenParams<AuthRoutes> | undefined;
  PrimarySwitchQuarantine: undefined;
  PinSetupRequired: undefined;
};

export type RootRoutes = MainRoutes & StageRoutes;

type AllRoutes = RootRoutes & AuthRoutes & TabRoutes;

export type RouteName = keyof AllRoutes;
export type MainNavigation = StackNavigationProp<MainRoutes>;
export type AuthNavigation = StackNavigationProp<AuthRoutes>;

/**
 * For the screens of the main stack and of its tabs; from a tab only `navigate` and `goBack` reach the stack.
 * `navigate` puts a screen on top even if one of its name lies lower; `popTo` returns to that one.
 */
export const useMainNavigation = () => useNavigation<MainNavigation>();

/**
 * Takes the calling screen off the stack wherever it lies, and does nothing once it is gone. This is for closing
 * after a wait: `goBack` would then close whichever screen is on top.
 */
export function closeScreen(navigation: MainNavigation): void {
  navigation.dispatch((stack) => ({ ...CommonActions.goBack(), target: stack.key }));
}

/** For the sign-in screens. To return to one that lies lower, use `popTo`. */
export const useAuthNavigation = () => useNavigation<AuthNavigation>();

/** The parameters of the route that the calling screen is shown under. */
export function useRouteParams<Name extends RouteName>(): AllRoutes[Name] {
  return useRoute<RouteProp<AllRoutes, Name>>().params as AllRoutes[Name];
}
