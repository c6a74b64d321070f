/*
 * Serves the account methods: privacy, devices, the PIN and its reset, and the profile photo. Each
 * entry gives the verb, a check of the input and a run function, which gets the checked values
 * along with the caller. The rules themselves mostly live in the modules that are called from
 * here; what the entries decide is the order, with rights and proofs ahead of changes. Refusals
 * end the call, so what stands below a check can rely on it.
 */
import type { AccountMethods } from "../../src/wire/account";
import { isUserNameAvailable } from "../accounts/accounts";
import { ownFullUser } from "../accounts/cards";
import { checkCode, closeChallenge, sendCode } from "../accounts/codes";
import { limitsOf } from "../accounts/configuration";
import { verifyPassword } from "../accounts/passwords";
import {
  currentPin,
  erasePin,
  pinState,
  requirePin,
  schedulePinReset,
  setPin,
  verifyPin,
} from "../accounts/pin";
import { requireCredentialsRight } from "../accounts/proofs";
import type { Caller } from "../backend";
import { announceCard } from "../chats/audience";
import { setPrivacy } from "../contacts/presence";
import {
  id,
  label,
  list,
  longText,
  nothing,
  nullable,
  object,
  oneOf,
  optional,
  positive,
  text,
  where,
} from "../core/checks";
import { countNews } from "../core/flood";
import { refuse } from "../core/refusal";
import { iso, SECOND_MS } from "../core/time";
import { AVATAR_PROVIDER, openAvatarSlots, setAvatar } from "../files/avatars";
import { pushToDevice } from "../push/pushes";
import { requirePrimary } from "../sessions/authenticate";
import { listAuthorizations } from "../sessions/devices";
import { registerDevice, signOutOther } from "../sessions/lifecycle";
import { bindSessionKey } from "../sessions/sessionKey";
import { withPts } from "../updates/log";
import type { Served } from "./empty";

/** Time to put the app into the background, where a push shows. */
const TEST_PUSH_DELAY_MS = 10 * SECOND_MS;

/**
 * Exactly four digits from 0 to 9: "0042" passes, while "42" and "00420" do not. It has to stay a
 * text, as a number would lose the leading zeros. The other PIN fields take any text and leave the
 * verdict to the comparison.
 */
const newPin = where(text, (pin) => /^\d{4}$/.test(pin));

/**
 * Shared by setPin, which asks for a proof and a secret on top, and by deletePin, which takes it
 * as it is.
 */
const REWRAP = { versions: list(object({ backupId: id, wrappedByCloud: id })), wrappedRecoveryKey: id };

function changeAvatar(caller: Caller, avatarId: string | null) {
  const { backend, account } = caller;
  // Setting the avatar that is already in place costs no count and announces nothing, but is
  // answered like a real change. The count comes first, so that a refusal there leaves the old
  // avatar standing.
  if (avatarId !== account.avatarId) {
    countNews(caller);
    setAvatar(backend, account, avatarId);
    announceCard(backend, account);
  }
  return { user: ownFullUser(backend, account), ...withPts(caller) };
}

export const accountMethods: Served<Omit<AccountMethods, "account.getResourceToken">> = {
  "account.checkUsername": {
    verb: "GET",
    access: "open",
    input: object({ userName: text }),
    run: ({ backend }, { userName }) => ({ available: isUserNameAvailable(backend, userName) }),
  },
  "account.getLimits": { verb: "GET", input: nothing, run: ({ account }) => limitsOf(account) },
  "account.getPrivacy": { verb: "GET", input: nothing, run: ({ account }) => account.privacy },
  "account.setPrivacy": {
    verb: "POST",
    input: object({ lastSeen: oneOf("contacts", "nobody") }),
    run({ backend, account }, privacy) {
      // The answer is read from the account after the change, and not echoed from the input.
      setPrivacy(backend, account, privacy);
      return account.privacy;
    },
  },

  "account.registerDevice": {
    verb: "POST",
    access: "pending",
    input: object({
      deviceId: id,
      push: nullable(object({ type: oneOf("pushFcm", "pushHms"), token: id })),
      // Whatever the client sends here is read as null, so no such token gets as far as
      // registerDevice.
      voipPushToken: () => null,
      platform: oneOf("Ios", "Android"),
      deviceName: label,
      appVersion: text,
      pushDiagnostics: nullable(longText),
    }),
    run(caller, registration) {
      // The registration comes first, so that the answer is built on the state it leaves behind.
      registerDevice(caller, registration);
      return withPts(caller);
    },
  },
  "account.bindSessionKey": {
    verb: "POST",
    access: "pending",
    input: object({ publicKey: text }),
    run({ session }, { publicKey }) {
      bindSessionKey(session, publicKey);
      return {};
    },
  },
  "account.getAuthorizations": { verb: "GET", conditional: true, input: nothing, run: listAuthorizations },
  "account.enableExternalLogin": {
    verb: "POST",
    input: object({ provider: id }),
    run(caller, { provider }) {
      requirePrimary(caller);
      // Nothing happens if the provider was not disabled or the account has no such set, so the
      // call can be repeated.
      caller.account.disabledProviders?.delete(provider);
      return {};
    },
  },
  "account.resetAuthorization": {
    verb: "POST",
    input: object({ deviceId: id }),
    run(caller, { deviceId }) {
      // The device is looked up among the caller's own, so the id of somebody else's device is
      // answered as not found.
      signOutOther(caller, caller.account.devices.get(deviceId) ?? refuse("DEVICE_NOT_FOUND"));
      return withPts(caller);
    },
  },
  "account.sendTestPush": {
    verb: "POST",
    input: nothing,
    run({ backend, device }) {
      // The same moment goes to the push and into the answer, so the client can tell when to
      // expect it: a call at 12:00:00 names 12:00:10.
      const sendAt = backend.now() + TEST_PUSH_DELAY_MS;
      pushToDevice(backend, device, { type: "push_test" }, sendAt);
      return { sendAt: iso(sendAt) };
    },
  },

  "account.getPin": {
    verb: "GET",
    input: nothing,
    run: ({ backend, account }) => pinState(backend, account),
  },
  "account.checkPin": {
    verb: "POST",
    input: object({ pin: text }),
    async run(caller, { pin }) {
      // A wrong PIN costs its owner a try, and only the primary phone needs to ask.
      requirePrimary(caller);
      await verifyPin(caller.backend, caller.account, pin);
      return {};
    },
  },
  "account.setPin": {
    verb: "POST",
    input: object({
      pin: newPin,
      currentPin: optional(text),
      backup: optional(object({ ...REWRAP, proof: id, secret: id })),
    }),
    async run(caller, input) {
      const { backend, account } = caller;
      requireCredentialsRight(caller);
      // The current PIN is optional in the input, and it is left to setPin to decide whether it
      // can be missing. The state is read only after the change has gone through.
      await setPin(backend, account, input.pin, input.currentPin, input.backup);
      return pinState(backend, account);
    },
  },
  "account.deletePin": {
    verb: "POST",
    input: object({
      currentPin: optional(text),
      password: optional(longText),
      backup: optional(object(REWRAP)),
    }),
    async run(caller, input) {
      const { backend, account, device } = caller;
      requireCredentialsRight(caller);
      // Either a password or the PIN proves the right to delete. If a password is given it alone
      // is checked, and a PIN sent along with it is not looked at.
      if (input.password === undefined) await verifyPin(backend, account, input.currentPin);
      else await verifyPassword(backend, account, input.password, `${account.id}:${device.id}`);
      // Reached only when the check above has passed, since a failed one ends the call. The PIN is
      // still there after a wrong guess.
      erasePin(account, input.backup);
      return {};
    },
  },
  "account.requestPinReset": {
    verb: "POST",
    input: nothing,
    run(caller) {
      const { backend, account } = caller;
      requireCredentialsRight(caller);
      requirePin(backend, account);
      // An account without an address is refused while the arguments are being put together, so no
      // code has been sent by then.
      return sendCode(backend, { purpose: "pinReset", email: account.email ?? refuse("EMAIL_UNVERIFIED") });
    },
  },
  "account.confirmPinReset": {
    verb: "POST",
    input: object({ authHash: id, code: text }),
    run({ backend, account }, answer) {
      // The code must have gone to the address that the account has now. If the address was
      // changed after the request, the old code no longer counts.
      if (checkCode(backend, answer, "pinReset").email !== account.email) refuse("AUTH_HASH_INVALID");
      // Closed only after both checks, so a mistyped code does not end the challenge here.
      // Confirming schedules the reset; a later cancelPinReset can still call it off.
      closeChallenge(backend, answer.authHash);
      return schedulePinReset(backend, account);
    },
  },
  "account.cancelPinReset": {
    verb: "POST",
    input: nothing,
    run(caller) {
      requireCredentialsRight(caller);
      const pin = currentPin(caller.backend, caller.account);
      // Only the planned time is cleared, and the PIN stays as it was. Without a PIN or a planned
      // reset the call changes nothing and still succeeds.
      if (pin) pin.resetAt = undefined;
      return {};
    },
  },

  "account.getAvatarProviders": {
    verb: "GET",
    conditional: true,
    input: nothing,
    // The address is built from the origin of the request, so it fits whichever host the client
    // came in by.
    run: ({ origin }) => ({ providers: { [AVATAR_PROVIDER]: `${origin}/avatars` } }),
  },
  "account.uploadProfilePhoto": {
    verb: "POST",
    input: object({ sizeFull: positive, sizeSmall: positive }),
    run: ({ backend, origin, account }, sizes) => openAvatarSlots(backend, origin, account.id, sizes),
  },
  "account.updateProfilePhoto": {
    verb: "POST",
    input: object({ avatarId: id }),
    // Setting and deleting take the same path, with null for no photo, so both are counted and
    // announced alike.
    run: (caller, { avatarId }) => changeAvatar(caller, avatarId),
  },
  "account.deleteProfilePhoto": { verb: "POST", input: nothing, run: (caller) => changeAvatar(caller, null) },
};
