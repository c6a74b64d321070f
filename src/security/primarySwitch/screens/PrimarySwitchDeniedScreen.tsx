/*
 * Shows the owner what a denied phone had used to get in, and offers the next step. The denial
 * comes with the route and not from the switch store, since the switch is over by then;
 * deniedNotice makes the texts from it.
 */
import { t } from "../../../foundation/i18n/translate";
import { useMainNavigation, useRouteParams } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { BrandMascot, InlineNotice, PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { FlowHeading, FlowPage } from "../../FlowPage";
import { deniedNotice } from "../deniedNotice";

export function PrimarySwitchDeniedScreen() {
  const navigation = useMainNavigation();
  const { denied } = useRouteParams<"PrimarySwitchDenied">();
  // Null, for a missing user as well as a missing email, makes deniedNotice use its general
  // wording.
  const email = useAuthStore((state) => state.user?.email ?? null);
  const { title, text, ipLine, offerPassword } = deniedNotice(denied, email);

  return (
    <FlowPage>
      <FlowHeading picture={<BrandMascot height={110} />} title={title} text={text} />
      {ipLine && <InlineNotice text={ipLine} />}
      {offerPassword && (
        <PrimaryButton
          title={t("primarySwitch.denied.setPassword")}
          onPress={() => navigation.navigate("PasswordSetup")}
        />
      )}
      <SecondaryButton title={t("primarySwitch.denied.done")} onPress={() => navigation.goBack()} />
    </FlowPage>
  );
}
