import { askAccountName } from "./internal/accountPrompt";
import { defineNativeModule } from "./internal/nativeModules";
import { uuid } from "./random";

// No provider can be reached from here. The user types an account name instead, which stands for
// the credential; the local backend takes it as the identity. Closing the prompt rejects with "CANCELLED".

export const YandexAuth = defineNativeModule<{ login(): Promise<string> }>("YandexAuth", {
  login: () => askAccountName("YandexAuth"),
});

export const GoogleAuth = defineNativeModule<{
  login(webClientId: string, iosClientId: string): Promise<string>;
}>("GoogleAuth", { login: () => askAccountName("GoogleAuth") });

/** iOS only. */
export const AppleAuth = defineNativeModule<{
  login(): Promise<{ identityToken: string; fullName: string }>;
}>("AppleAuth", null);

export const VkAuth = defineNativeModule<{
  authorize(state: string, codeChallenge: string, scope: string): Promise<{ code: string; deviceId: string }>;
}>("VkAuth", {
  authorize: async () => ({ code: await askAccountName("VkAuth"), deviceId: uuid() }),
});
