/*
 * Shows the contacts disclosure when the prompt store asks for it and hands the user's answer
 * back. The later button, the backdrop and the hardware back key all answer no; only the main
 * button answers yes.
 */
import { useEffect } from "react";
import {
  answerContactsDisclosure,
  registerContactsDisclosureHost,
  useContactsDisclosurePrompt,
} from "../../chats/phoneBook/disclosure";
import { t } from "../../foundation/i18n/translate";
import { BackHandler, ScrollView } from "../../foundation/trackedToolkit";
import { PrimaryButton, SecondaryButton } from "../../uikit/UiKit";
import { CardText, OverlayCard } from "./OverlayCard";

/** Explains the phone-book upload before the system asks for the contacts. It opens by itself, but over nothing urgent. */
export function ContactsDisclosureHost({ mustWait = false }: { mustWait?: boolean }) {
  const visible = useContactsDisclosurePrompt((state) => state.visible);
  // Runs on mount, whether or not the card is showing.
  useEffect(registerContactsDisclosureHost, []);
  // Waiting hides the card without answering, so it appears afterwards if the store still asks.
  return visible && !mustWait ? <DisclosureCard /> : null;
}

const accept = () => answerContactsDisclosure(true);
const putOff = () => answerContactsDisclosure(false);

function DisclosureCard() {
  // Kept in the card and not in the host, so that the back key is taken only while the card is
  // mounted.
  useEffect(() => {
    const subscription = BackHandler.addEventListener("hardwareBackPress", () => {
      putOff();
      // Marks the press as handled, so that the default, such as leaving the app, does not follow.
      return true;
    });
    return () => subscription.remove();
  }, []);

  return (
    <OverlayCard title={t("contactsDisclosure.title")} onBackdropPress={putOff}>
      <ScrollView>
        <CardText>{t("contactsDisclosure.body")}</CardText>
      </ScrollView>
      <PrimaryButton
        title={t("contactsDisclosure.continue")}
        testID="contactsDisclosure.continue"
        onPress={accept}
      />
      <SecondaryButton title={t("contactsDisclosure.later")} variant="ghost" onPress={putOff} />
    </OverlayCard>
  );
}
