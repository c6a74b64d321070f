import { useEffect, useRef } from "react";
import { t } from "../../foundation/i18n/translate";
import { setTimer } from "../../platform/clock";
import { os } from "../../platform/device";
import { ActionSheetLayer, type ActionSheetLayerProps } from "./ActionSheetLayer";
import { AppModal } from "./AppModal";
import type { SheetAction } from "./SheetItem";

/** How long an action waits for the report that the sheet has gone, which does not always come. */
const DISMISSAL_WAIT_MS = 700;

/** An action closes the sheet itself, by clearing what drives `visible`. */
export function MessageActionSheet({
  visible,
  onClose,
  items,
  header,
}: Omit<ActionSheetLayerProps, "bottomInset"> & { visible: boolean }) {
  const { defer, runDeferred } = useDeferredAction();

  // iOS presents no picker or dialog while another window is still on its way out.
  const afterDismissal = (item: SheetAction): SheetAction => ({
    ...item,
    onPress() {
      defer(item.onPress);
      onClose();
    },
  });

  return (
    <AppModal
      isMenu
      label={t("screens.menu")}
      visible={visible}
      transparent
      onRequestClose={onClose}
      onDismiss={runDeferred}
    >
      {({ bottom }) => (
        <ActionSheetLayer
          onClose={onClose}
          items={os === "ios" ? items.map(afterDismissal) : items}
          header={header}
          bottomInset={bottom}
        />
      )}
    </AppModal>
  );
}

function useDeferredAction() {
  const pending = useRef<{ action(): unknown; stopTimer(): void }>(undefined);
  useEffect(() => () => pending.current?.stopTimer(), []);

  function runDeferred() {
    const deferred = pending.current;
    pending.current = undefined;
    deferred?.stopTimer();
    deferred?.action();
  }

  function defer(action: () => unknown) {
    pending.current?.stopTimer();
    pending.current = { action, stopTimer: setTimer(runDeferred, DISMISSAL_WAIT_MS) };
  }

  return { defer, runDeferred };
}
