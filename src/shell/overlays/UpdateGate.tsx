/*
 * Turns the update decision into nothing, a dismissible prompt or a full-screen block. Both forms
 * share one store opener, whose error they show. The prompt opens through an effect that also
 * records the time of opening, while the block lasts until the decision itself changes.
 */
import { useEffect, useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { coverScreens } from "../../foundation/inSight";
import { onForeground } from "../../foundation/onForeground";
import { useTheme } from "../../foundation/theme";
import { BackHandler, ScrollView, StyleSheet } from "../../foundation/trackedToolkit";
import { now } from "../../platform/clock";
import { reloadAppConfig } from "../../session/config/appConfigStore";
import { deferForcedDuringCall, shouldShowSoftUpdate } from "../../session/config/updateDecision";
import { useUpdateStore } from "../../session/config/updateStore";
import { useUpdateMode } from "../../session/config/useUpdateMode";
import { PAGE_COLUMN } from "../../uikit/frames/pageColumn";
import { AppModal } from "../../uikit/modals/AppModal";
import { DialogModal } from "../../uikit/modals/DialogModal";
import { EmptyState, PrimaryButton, SecondaryButton } from "../../uikit/UiKit";
import { CardText, CardTitle } from "./OverlayCard";
import { type StoreOpening, useOpenStore } from "./useOpenStore";

/** Blocks a build that the server no longer serves, and now and then mentions a newer one. Never during a call. */
export function UpdateGate({ callBusy = false }: { callBusy?: boolean }) {
  const decision = deferForcedDuringCall(useUpdateMode(), callBusy);
  // Called ahead of the early returns, as hooks must be, and so told by its argument whether it
  // may open at all.
  const softPrompt = useSoftPrompt(decision.kind === "soft" && !callBusy);
  // The prompt passes its close function along with the address, so it closes only once the store
  // has opened; after a failure it stays and shows the error. The block passes none.
  const store = useOpenStore();

  if (decision.kind === "none") return null;
  if (decision.kind === "forced") return <ForcedUpdate storeUrl={decision.storeUrl} store={store} />;
  return (
    <DialogModal visible={softPrompt.isOpen} onClose={softPrompt.close}>
      <CardTitle>{t("update.softTitle")}</CardTitle>
      <CardText>{t("update.softHint")}</CardText>
      {store.error && <CardText isError>{store.error}</CardText>}
      <PrimaryButton
        title={t("update.action")}
        onPress={() => store.open(decision.storeUrl, softPrompt.close)}
      />
      <SecondaryButton title={t("update.later")} onPress={softPrompt.close} />
    </DialogModal>
  );
}

/** The pause until the next prompt counts from the opening, whatever the user answers. */
function useSoftPrompt(mayOpen: boolean) {
  const { hydrated, softShownAt, hydrate, markSoftShown } = useUpdateStore();
  const [isOpen, setOpen] = useState(false);

  useEffect(() => void hydrate(), [hydrate]);
  useEffect(() => {
    // Before hydration the stored time is not known yet, and a prompt shown recently could come
    // again too soon.
    if (!mayOpen || !hydrated || isOpen || !shouldShowSoftUpdate(softShownAt, now())) return;
    setOpen(true);
    // Changes softShownAt and so runs the effect again. That run stops at isOpen, and after
    // closing the recorded time stops it instead.
    markSoftShown(now());
  }, [mayOpen, hydrated, isOpen, softShownAt, markSoftShown]);

  return { isOpen, close: () => setOpen(false) };
}

function ForcedUpdate({ storeUrl, store }: { storeUrl: string; store: StoreOpening }) {
  const { colors } = useTheme();
  useEffect(coverScreens, []);
  // A lowered minimum lifts the block without a restart.
  useEffect(() => onForeground(() => void reloadAppConfig()), []);

  // The window is constantly visible, and a request to close it leaves the app instead. It goes
  // away when the gate stops rendering this component.
  return (
    <AppModal visible onRequestClose={() => BackHandler.exitApp()}>
      {({ top, bottom }) => (
        <ScrollView
          style={{ backgroundColor: colors.background }}
          contentContainerStyle={[styles.page, { paddingTop: top, paddingBottom: bottom }]}
        >
          <EmptyState
            title={t("update.forcedTitle")}
            hint={store.error ?? t("update.forcedHint")}
            primaryAction={<PrimaryButton title={t("update.action")} onPress={() => store.open(storeUrl)} />}
          />
        </ScrollView>
      )}
    </AppModal>
  );
}

/**
 * Growing lets short content fill the height of the window, while longer content still scrolls.
 */
const styles = StyleSheet.create({ page: { ...PAGE_COLUMN, flexGrow: 1 } });
