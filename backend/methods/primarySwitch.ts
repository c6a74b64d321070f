/*
 * Moves the role of primary device to another phone. The new phone, still pending, requests the
 * switch, sets its key and may confirm by a code or the PIN; the old one uploads a parcel of
 * history and approves or denies. The switch id ties the two sides together. Many calls answer
 * with switchSeenBy, the switch as the calling device sees it.
 */
import { METHOD_ORDER } from "../../src/wire/phoneCheck";
import type { PrimarySwitchMethods } from "../../src/wire/primarySwitch";
import { id, nothing, object, oneOf, positive, text } from "../core/checks";
import { refuse } from "../core/refusal";
import {
  awaitedCallStatus,
  confirmByPin,
  confirmBySms,
  requestSwitch,
  sendSwitchCode,
  setTransferKey,
} from "../primarySwitch/newPhone";
import { approveSwitch, askingPhone, denySwitch, expectPhone } from "../primarySwitch/oldPhone";
import { closeSwitch, endHandOver, waitOf } from "../primarySwitch/requests";
import { switchSeenBy } from "../primarySwitch/views";
import { envelopeOrNull, openParcelUpload, readyTransfer } from "../transfers/parcels";
import type { Service } from "./method";

/**
 * Spread into an entry, this admits devices that still wait; entries without it are for devices
 * already let in. The "as const" keeps the literal types that Method asks for.
 */
const pendingGet = { verb: "GET", access: "pending" } as const;
const pendingPost = { verb: "POST", access: "pending" } as const;

export const primarySwitchMethods: Service<keyof PrimarySwitchMethods> = {
  "account.getPrimarySwitch": { ...pendingGet, input: nothing, run: switchSeenBy },
  "account.requestPrimarySwitch": {
    ...pendingPost,
    input: nothing,
    run(caller) {
      requestSwitch(caller);
      // The role is read only after requestSwitch, so a change that it makes to the session
      // already counts here.
      return caller.session.role === "primary" ? { type: "primarySwitchNone" } : switchSeenBy(caller);
    },
  },
  "account.setPrimarySwitchKey": {
    ...pendingPost,
    input: object({ switchId: id, publicKey: id }),
    run(caller, { switchId, publicKey }) {
      setTransferKey(caller, switchId, publicKey);
      return switchSeenBy(caller);
    },
  },
  "account.cancelPrimarySwitch": {
    ...pendingPost,
    input: object({ switchId: id }),
    run(caller, { switchId }) {
      // One call serves both sides: a session that is not pending denies the switch, while a
      // pending phone withdraws its own request below.
      if (caller.session.role !== "pending") return denySwitch(caller, switchId);
      // A phone that got no answer withdraws twice.
      if (waitOf(caller.account, caller.device)?.request.id === switchId)
        closeSwitch(caller.backend, caller.account, caller.device);
      // When the id is not that of the request this device waits on, nothing is closed and the
      // phone just gets its present view.
      return switchSeenBy(caller);
    },
  },

  "account.getTransferUploadUrl": {
    verb: "POST",
    input: object({ switchId: id, size: positive }),
    run(caller, { switchId, size }) {
      const waiting = askingPhone(caller, switchId);
      // This has to come before the upload is opened, so that a refusal here leaves the parcel
      // without an upload address.
      expectPhone(caller, waiting, size);
      return openParcelUpload(caller, caller.origin, waiting.request.parcel, size);
    },
  },
  "account.cancelTransfer": {
    verb: "POST",
    input: object({ switchId: id }),
    run(caller, { switchId }) {
      // Only the handing over of the history is ended by this call; closeSwitch is not called.
      endHandOver(caller.backend, caller.account, askingPhone(caller, switchId).request);
      return {};
    },
  },
  "account.approvePrimarySwitch": {
    verb: "POST",
    input: object({ switchId: id, transfer: envelopeOrNull }),
    run(caller, { switchId, transfer }) {
      approveSwitch(caller, switchId, transfer);
      return {};
    },
  },
  "account.getTransferDownloadUrl": {
    verb: "GET",
    input: object({ switchId: id }),
    run({ backend, origin, device: { switchRequest } }, { switchId }) {
      // The request is taken from the calling device itself, so a phone can fetch only its own
      // parcel. A device without a request compares undefined with the id and is refused in the
      // same way.
      if (switchRequest?.id !== switchId) refuse("NOT_FOUND");
      // The refusal is NOT_FOUND both times, so a client must go by the status: 410 if the parcel
      // had content that is no longer ready, 404 if it had none.
      const { parcel } = switchRequest;
      // The phone tells its user of a history that has expired, but not that there was none.
      return readyTransfer(backend, origin, parcel) ?? refuse("NOT_FOUND", {}, parcel.content ? 410 : 404);
    },
  },

  "account.sendPrimarySwitchCode": {
    ...pendingPost,
    input: object({ codeType: oneOf(...METHOD_ORDER) }),
    run: (caller, { codeType }) => sendSwitchCode(caller, codeType),
  },
  "account.getPrimarySwitchCodeStatus": {
    ...pendingGet,
    input: object({ authHash: id }),
    run: (caller, { authHash }) => awaitedCallStatus(caller, authHash),
  },
  "account.confirmPrimarySwitchCode": {
    ...pendingPost,
    input: object({ authHash: id, code: text }),
    run: (caller, { authHash, code }) => confirmBySms(caller, authHash, code),
  },
  "account.confirmPrimarySwitchPin": {
    ...pendingPost,
    input: object({ switchId: id, pin: text }),
    run: (caller, { switchId, pin }) => confirmByPin(caller, switchId, pin),
  },
};
