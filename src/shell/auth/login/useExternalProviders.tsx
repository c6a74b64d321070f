/*
 * Turns the configured features into buttons for signing in through other services, in the order
 * of the list above the hook. Pressing one starts the provider's own flow, which gets the screen's
 * `setLoading`; the resulting `loading` comes back in and disables every button.
 */
import { useMemo } from "react";
import { os } from "../../../platform/device";
import type { AuthNavigation } from "../../../routes/routes";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { startExternalLogin, startVkLogin } from "../../../session/signIn/externalLogin";
import { externalProviderTitle } from "../../../session/signIn/identityProviders";
import type { ProviderButton } from "../../../uikit/buttons/ProviderIconRow";
import { IconApple, IconGoogle, IconVk, IconYandex } from "../../../uikit/UiKit";

const ICON_SIZE = 28;

/** Each provider prescribes the colours of its button, so they do not follow the theme. */
const PROVIDERS = [
  { key: "yandex", feature: "yandexSignIn", Icon: IconYandex, background: "#000000" },
  { key: "google", feature: "googleSignIn", Icon: IconGoogle, background: "#FFFFFF", borderColor: "#DADCE0" },
  { key: "apple", feature: "appleSignIn", Icon: IconApple, background: "#000000" },
  { key: "vk", feature: "vkSignIn", Icon: IconVk, background: "#0077FF" },
] as const;

export function useExternalProviders(
  navigation: AuthNavigation,
  loading: boolean,
  setLoading: (loading: boolean) => void,
): ProviderButton[] {
  const features = useAppConfigStore((state) => state.config.features);
  return useMemo(() => {
    // Both conditions must hold: the server's switch is on, and for Apple the device runs iOS.
    const offered = PROVIDERS.filter(
      ({ key, feature }) => features[feature] && (key !== "apple" || os === "ios"),
    );
    // `feature` is taken out because the button has no use for it; what remains in `face` are the
    // colours, with a border only for Google.
    return offered.map(({ key, feature: _, Icon, ...face }) => ({
      ...face,
      key,
      label: externalProviderTitle(key),
      icon: <Icon size={ICON_SIZE} />,
      disabled: loading,
      // VK has a flow of its own, so it needs no key; the others share one that is told which
      // provider to use.
      onPress: () =>
        key === "vk" ? startVkLogin(navigation, setLoading) : startExternalLogin(key, navigation, setLoading),
    }));
  }, [features, navigation, loading, setLoading]);
}
