/*
 * Ties each sign-in route to the component that draws it and to the text key of its title. Most
 * screens come by ordinary imports, so their code loads together with this table and they can open
 * without a further fetch. `LinkThisDevice` is the exception: its importer runs when the route
 * opens or is preloaded, and takes one named export out of the module.
 */
import type { AuthRoutes } from "../../../routes/routes";
import { BlockedScreen } from "../../auth/external/BlockedScreen";
import { ExternalLinkOtpScreen } from "../../auth/external/ExternalLinkOtpScreen";
import { ExternalUsernameScreen } from "../../auth/external/ExternalUsernameScreen";
import { ExternalWebAuthScreen } from "../../auth/external/ExternalWebAuthScreen";
import { LoginScreen } from "../../auth/login/LoginScreen";
import { RecoveryCodeScreen } from "../../auth/recovery/RecoveryCodeScreen";
import { RecoveryEmailScreen } from "../../auth/recovery/RecoveryEmailScreen";
import { RecoveryPasswordScreen } from "../../auth/recovery/RecoveryPasswordScreen";
import { RecoveryPinScreen } from "../../auth/recovery/RecoveryPinScreen";
import { SignUpCodeScreen } from "../../auth/signUp/SignUpCodeScreen";
import { lazyScreen } from "../lazyScreen";
import type { RouteEntry } from "./routeEntry";

/**
 * The `Record` over `keyof AuthRoutes` ties the table to the route types: a route added there
 * without an entry here, or an entry without a route, does not compile. Titles are keys and not
 * texts, and they need not be unique: both `Login` and `ExternalWebAuth` use "auth.tabSignIn".
 */
export const AUTH_ROUTES: Record<keyof AuthRoutes, RouteEntry> = {
  Login: { screen: LoginScreen, title: "auth.tabSignIn" },
  LinkThisDevice: {
    screen: lazyScreen(
      async () => (await import("../../../security/link/screens/LinkThisDeviceScreen")).LinkThisDeviceScreen,
    ),
    title: "deviceLink.thisTitle",
  },
  SignUpCode: { screen: SignUpCodeScreen, title: "auth.confirmationTitle" },
  RecoveryEmail: { screen: RecoveryEmailScreen, title: "auth.recovery.title" },
  RecoveryCode: { screen: RecoveryCodeScreen, title: "auth.recovery.title" },
  RecoveryPassword: { screen: RecoveryPasswordScreen, title: "auth.recovery.newPasswordTitle" },
  RecoveryPin: { screen: RecoveryPinScreen, title: "auth.recovery.pinTitle" },
  ExternalUsername: { screen: ExternalUsernameScreen, title: "auth.chooseUsername" },
  ExternalLinkOtp: { screen: ExternalLinkOtpScreen, title: "auth.confirmationTitle" },
  ExternalWebAuth: { screen: ExternalWebAuthScreen, title: "auth.tabSignIn" },
  Blocked: { screen: BlockedScreen, title: "auth.blocked.title" },
};
