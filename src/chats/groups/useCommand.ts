import { useRef, useState } from "react";
import { alertFailure, alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";

/** Never fails: a refusal ends in an alert. */
export function runCommand(command: Promise<unknown>): Promise<void> {
  return alertingFailure(command, t("chats.commandFailed"));
}

/** Runs one command at a time. With `once`, for a screen that is on its way out, success leaves it busy. */
export function useCommand({ once = false } = {}) {
  const [busy, setBusy] = useState(false);
  // A second press can come before the redraw that disables the button.
  const isRunning = useRef(false);

  function setRunning(running: boolean) {
    isRunning.current = running;
    setBusy(running);
  }

  async function run(command: () => Promise<unknown>): Promise<void> {
    if (isRunning.current) return;
    setRunning(true);
    try {
      await command();
      if (once) return;
    } catch (error) {
      alertFailure(error, t("chats.commandFailed"));
    }
    setRunning(false);
  }

  return { busy, run };
}
