/*
 * Asks before a user is blocked; the question can be used alone, with an action of the caller's.
 */
import { alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { confirmDestructive } from "../../uikit/modals/confirmDestructive";
import { contactActions } from "./contactActions";

export function askBlockConfirm(onConfirm: () => unknown): void {
  const question = {
    title: t("chats.blockConfirm.title"),
    message: t("chats.blockConfirm.body"),
    button: t("chats.blockConfirm.ok"),
  };
  confirmDestructive(question, onConfirm);
}

/**
 * `onBlocked` waits for the block to succeed; a failure goes to `alertingFailure` with its text
 * instead.
 */
export function confirmBlockUser(userId: string, onBlocked?: () => void): void {
  askBlockConfirm(() =>
    alertingFailure(contactActions.block(userId).then(onBlocked), t("chats.blockFailed")),
  );
}
