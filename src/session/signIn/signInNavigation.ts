/** The screens to which a sign-in can lead. The shell's sign-in navigator has these among its routes. */
export type SignInRoutes = {
  ExternalLinkOtp: { authHash: string; emailMask: string; accountUserName: string; delivered: boolean };
  ExternalUsername: { authHash: string; suggestedUserName: string };
  ExternalWebAuth: { title: string; state: string; authUrl: string; verifier: string; deviceId: string };
  RecoveryEmail: { email?: string } | undefined;
  RecoveryCode: undefined;
  Blocked: { reason?: string; blockedUntil?: string };
};

type Destination = {
  [Name in keyof SignInRoutes]: [name: Name, params: SignInRoutes[Name]];
}[keyof SignInRoutes];

export interface SignInNavigation {
  navigate(...destination: Destination): void;
}
