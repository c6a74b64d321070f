/*
 * Gives the thread its pinned bar and the actions that pin and unpin messages. The pinned items of
 * the bar are the one source for a message's pin state, and what the user may change follows from
 * the rights in the conversation and from the read-only state. Each change ends in the shared pin
 * store, and a failure is shown as an alert.
 */
import { isSameMessage, type MessageRef } from "../../chatdata/model/message";
import { isAllowedInThread } from "../../chats/actions/messageRules";
import { alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { useMyUserId } from "../../session/account/myUserId";
import { confirmDestructive } from "../../uikit/modals/confirmDestructive";
import type { PinScope } from "../../wire/chat";
import type { Thread } from "../conversation/useThread";
import { usePinnedMessagesStore } from "../pins/pinnedMessagesStore";
import { canPinForAll, removableScopes } from "../pins/pinRules";
import { type PinnedBar, usePinnedBar } from "../pins/usePinnedBar";
import type { MenuFacts } from "./messageMenuRules";

export interface PinActions extends Pick<PinnedBar, "view" | "advance"> {
  stateOf(message: MessageRef): MenuFacts["pin"];
  /** Asks for whom, if the user may pin for everyone. */
  pin(message: MessageRef): void;
  pinFor(message: MessageRef, scope: PinScope): void;
  /** Takes off every pin that the user may, and asks first when that concerns the others. */
  unpin(message: MessageRef): void;
}

export function usePinActions({ meta, readOnly, overlays }: Thread): PinActions {
  const { view, items, advance } = usePinnedBar(meta.id);
  // The hook stands in the first operand, so it runs on every render whatever the result; behind
  // the `&&` it would be skipped at times, which React forbids.
  const canPinAll = canPinForAll(meta, useMyUserId()) && isAllowedInThread("pinAll", readOnly);

  // Undefined means that the message is not among the pinned items. `stateOf` turns that into
  // "none".
  const scopesOf = (message: MessageRef) => items.find((item) => isSameMessage(item, message))?.scopes;
  const pinFor = (message: MessageRef, scope: PinScope) => changePinsFor(meta.id, message, [scope], true);

  function confirmUnpin(target: MessageRef, scopes: readonly PinScope[]): void {
    // Narrowed to what this user may take off, by the same rule as in `stateOf`. With nothing left
    // there is neither a question nor a request.
    const removable = removableScopes(scopes, canPinAll);
    if (removable.length === 0) return;
    const remove = () => changePinsFor(meta.id, target, removable, false);
    // One confirmation covers the whole list, so a pin for the user alone goes together with the
    // one for everyone.
    if (removable.includes("all")) {
      confirmDestructive({ title: t("chats.pinned.unpinAllTitle"), button: t("chats.pinned.unpin") }, remove);
    } else remove();
  }

  return {
    view,
    advance,
    pinFor,

    stateOf(message) {
      const scopes = scopesOf(message);
      if (!scopes) return "none";
      return removableScopes(scopes, canPinAll).length > 0 ? "removable" : "fixed";
    },

    pin: (message) => (canPinAll ? overlays.getState().open("pinScope", message) : pinFor(message, "self")),

    unpin: (message) => confirmUnpin(message, scopesOf(message) ?? []),
  };
}

function changePinsFor(
  conversationId: string,
  { senderId, msgId }: MessageRef,
  scopes: PinScope[],
  pinned: boolean,
): void {
  // Callers may hand over a whole message where a reference is asked for, so only the two address
  // fields are passed on to the store.
  const change = usePinnedMessagesStore
    .getState()
    .changePins(conversationId, { senderId, msgId }, scopes, pinned);
  void alertingFailure(change, t("chats.pinned.failed"));
}
