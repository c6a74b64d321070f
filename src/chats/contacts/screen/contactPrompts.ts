/*
 * Connects the buttons and long presses of the person rows to the contact commands. Accepting runs
 * at once, while declining, withdrawing, removing and blocking first pass through a question. Each
 * path hands its promise to the same failure alert with a text of its own.
 */
import { alertingFailure } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { confirmDestructive, type Question } from "../../../uikit/modals/confirmDestructive";
import { contactActions } from "../../actions/contactActions";
import type { PersonCard } from "../personCards";

/**
 * Takes the action as a function, so that no request starts before the user confirms. The failure
 * text travels with the question and is used only if the action fails.
 */
function confirm(question: Question & { failure: string }, action: () => Promise<void>): void {
  confirmDestructive(question, () => alertingFailure(action(), question.failure));
}

/**
 * Returns the promise, so the button that was pressed can follow the request.
 */
export function acceptInvite({ userId }: PersonCard): Promise<void> {
  return alertingFailure(contactActions.accept(userId), t("contacts.acceptFailed"));
}

export function askToDecline({ userId, displayName }: PersonCard): void {
  const question = {
    title: t("contacts.rejectConfirmTitle"),
    message: displayName,
    button: t("contacts.reject"),
    failure: t("contacts.rejectFailed"),
  };
  confirm(question, () => contactActions.reject(userId));
}

export function askToWithdraw({ userId, displayName }: PersonCard): void {
  const question = {
    title: t("contacts.cancelInviteConfirmTitle"),
    message: displayName,
    button: t("contacts.cancelInvite"),
    failure: t("contacts.cancelInviteFailed"),
  };
  // Withdrawing one's own request and declining somebody else's are the same command; only the
  // wording of the question differs.
  confirm(question, () => contactActions.reject(userId));
}

function askToRemove({ userId, displayName }: PersonCard): void {
  const question = {
    title: t("contacts.removeConfirmTitle"),
    message: displayName,
    button: t("common.delete"),
    failure: t("contacts.removeFailed"),
  };
  confirm(question, () => contactActions.remove(userId));
}

function askToBlock({ userId, displayName }: PersonCard): void {
  const question = {
    title: t("contacts.blockConfirmTitle"),
    message: t("contacts.blockConfirmText", { name: displayName }),
    button: t("contacts.block"),
    failure: t("contacts.blockFailed"),
  };
  confirm(question, () => contactActions.block(userId));
}

/**
 * Removing and blocking each open a second question, so a tap in this menu changes nothing by
 * itself. Cancel needs no handler.
 */
export function showContactMenu(card: PersonCard): void {
  Alert.alert(card.displayName, undefined, [
    { text: t("contacts.removeAction"), onPress: () => askToRemove(card) },
    { text: t("contacts.block"), style: "destructive", onPress: () => askToBlock(card) },
    { text: t("common.cancel"), style: "cancel" },
  ]);
}
