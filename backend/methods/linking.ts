/*
 * Serves the linking of a second device and the approval of console logins. A new device, not yet
 * signed in, exports a link token; a signed-in one looks the request up, accepts it and can upload
 * a parcel for it. The new device trades its token and secret through the import and can then
 * fetch the transfer. Console logins follow the same two steps of looking up and accepting.
 */
import type { LinkingMethods } from "../../src/wire/linking";
import { approveConsoleLogin, consoleLoginRequest } from "../console/logins";
import { id, label, nothing, object, oneOf, positive, text } from "../core/checks";
import { tokenOrCode } from "../linking/codes";
import {
  acceptLink,
  exportLink,
  importLink,
  linkRequest,
  linkState,
  linkTransfer,
  openParcelOf,
} from "../linking/links";
import { announceParcel, envelopeOrNull, openParcelUpload } from "../transfers/parcels";
import type { Service } from "./method";

export const linkingMethods: Service<keyof LinkingMethods> = {
  "auth.exportLinkToken": {
    verb: "POST",
    access: "open",
    input: object({
      deviceId: id,
      kind: oneOf("tablet"),
      platform: oneOf("ios", "android"),
      deviceName: label,
      appVersion: text,
      publicKey: id,
    }),
    // Open access, because the device that asks has no account yet; the handler therefore passes
    // on no caller, only the backend.
    run: ({ backend }, application) => exportLink(backend, application),
  },
  "auth.importLinkToken": {
    verb: "POST",
    access: "open",
    input: object({ token: id, secret: id }),
    run: ({ backend, fingerprint }, input) => importLink(backend, input, fingerprint),
  },
  "account.getLinkRequest": { verb: "POST", input: tokenOrCode, run: linkRequest },
  "account.acceptLinkToken": {
    verb: "POST",
    input: object({ linkId: id }),
    run(caller, { linkId }) {
      acceptLink(caller, linkId);
      return { linkId };
    },
  },
  "account.getLinkState": {
    verb: "GET",
    input: object({ linkId: id }),
    run: (caller, { linkId }) => linkState(caller, linkId),
  },
  "account.getLinkTransferUploadUrl": {
    verb: "POST",
    input: object({ linkId: id, size: positive }),
    // openParcelOf is evaluated before the upload is opened, so a link that it refuses gets no
    // address.
    run: (caller, { linkId, size }) =>
      openParcelUpload(caller, caller.origin, openParcelOf(caller, linkId), size),
  },
  "account.setLinkTransfer": {
    verb: "POST",
    input: object({ linkId: id, transfer: envelopeOrNull }),
    // The transfer may be null, but the field goes through the same check and the same
    // openParcelOf lookup either way.
    run(caller, { linkId, transfer }) {
      announceParcel(caller.backend, openParcelOf(caller, linkId), transfer);
      return {};
    },
  },
  "account.getLinkTransfer": {
    verb: "GET",
    input: nothing,
    // Takes no link id: which transfer is meant follows from the caller alone.
    run: (caller) => linkTransfer(caller, caller.origin),
  },

  "account.getAdminLoginRequest": { verb: "POST", input: tokenOrCode, run: consoleLoginRequest },
  "account.acceptAdminLogin": {
    verb: "POST",
    input: object({ requestId: id }),
    run(caller, { requestId }) {
      approveConsoleLogin(caller, requestId);
      return {};
    },
  },
};
