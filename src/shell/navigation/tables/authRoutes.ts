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

export const AUTH_ROUTES: Record<keyof AuthRoutes, RouteEntry> = {
  Login: { screen: LoginScreen },
  LinkThisDevice: {
    screen: lazyScreen(
      async () => (await import("../../../security/link/screens/LinkThisDeviceScreen")).LinkThisDeviceScreen,
    ),
    title: "deviceLink.thisTitle",
  },
  SignUpCode: { screen: SignUpCodeScreen },
  RecoveryEmail: { screen: RecoveryEmailScreen },
  RecoveryCode: { screen: RecoveryCodeScreen },
  RecoveryPassword: { screen: RecoveryPasswordScreen },
  RecoveryPin: { screen: RecoveryPinScreen },
  ExternalUsername: { screen: ExternalUsernameScreen },
  ExternalLinkOtp: { screen: ExternalLinkOtpScreen },
  ExternalWebAuth: { screen: ExternalWebAuthScreen },
  Blocked: { screen: BlockedScreen },
};
