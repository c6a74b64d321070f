import type { AuthRoutes } from "../../routes";
import { MISSING, type RouteEntry } from "./routeEntry";

export const AUTH_ROUTES: Record<keyof AuthRoutes, RouteEntry> = {
  Login: { screen: MISSING, title: "screens.signIn" },
  LinkThisDevice: { screen: MISSING, title: "deviceLink.thisTitle" },
  SignUpCode: { screen: MISSING, title: "auth.confirmationTitle" },
  RecoveryEmail: { screen: MISSING, title: "auth.recovery.title" },
  RecoveryCode: { screen: MISSING, title: "auth.recovery.title" },
  RecoveryPassword: { screen: MISSING, title: "auth.recovery.newPasswordTitle" },
  RecoveryPin: { screen: MISSING, title: "auth.recovery.pinTitle" },
  ExternalUsername: { screen: MISSING, title: "screens.signIn" },
  ExternalLinkOtp: { screen: MISSING, title: "auth.confirmationTitle" },
  ExternalWebAuth: { screen: MISSING, title: "screens.signIn" },
  Blocked: { screen: MISSING, title: "auth.ipBlockedTitle" },
};
