/*
 * Links a phone number to an account by way of a challenge. A client asks for the options, has a
 * code sent or a call started under one method and tier, and then either polls the status or hands
 * in the code. Both of these ways end in confirmNumber, which links the number and renews the
 * session's tokens.
 */
import { type PhoneCheckMethods, type PhoneConfirmation, TIER_ORDER } from "../../src/wire/phoneCheck";
import { ownFullUser } from "../accounts/cards";
import type { Caller } from "../backend";
import { id, object, text } from "../core/checks";
import { refuse } from "../core/refusal";
import { DAY_MS, MINUTE_MS } from "../core/time";
import { callStatus, checkSmsCode, phoneChallengeOf, startPhoneChallenge } from "../phoneChecks/challenge";
import {
  e164,
  linkPhoneNumber,
  offeredPhoneMethods,
  requireFreeNumber,
  requirePhoneChecks,
  vouchingNumber,
} from "../phoneChecks/numbers";
import { reserveTry, triesLeft } from "../phoneChecks/tries";
import { renewSession } from "../sessions/renewal";
import type { PhoneChallenge } from "../state/phoneCheck";
import type { Service } from "./method";

/**
 * A repeat cannot stretch this window, because the earlier expiry wins: confirmed at second 0, the
 * challenge ends by second 60, and a repeat at second 30 compares 60 with 90 and keeps 60.
 */
const REPEAT_WINDOW_MS = MINUTE_MS;
/**
 * Whoever has stolen a tablet could confirm their own number there, and by that let their own phone in. So the owner
 * gets as long to notice as after the reset of a PIN, and until then the former number still lets their new phone in.
 */
const NUMBER_DELAY_MS = 7 * DAY_MS;

function confirmNumber(caller: Caller, challenge: PhoneChallenge): PhoneConfirmation {
  const { backend, account, session } = caller;
  const { phoneNumber } = challenge;
  // The challenge stays for a little while, because the phone asks again when this answer is lost.
  challenge.expiresAt = Math.min(challenge.expiresAt, backend.now() + REPEAT_WINDOW_MS);
  // Must be read before the link below gives the account its new number.
  const formerPhoneNumber = vouchingNumber(backend, account);
  linkPhoneNumber(backend, account, phoneNumber);
  // Any session but the primary one puts the new number off: confirmed today, it vouches from
  // seven days on.
  if (session.role !== "primary")
    Object.assign(account, { formerPhoneNumber, phoneNumberVouchesFrom: backend.now() + NUMBER_DELAY_MS });
  return { user: ownFullUser(backend, account), tokens: renewSession(caller) };
}

export const phoneCheckMethods: Service<keyof PhoneCheckMethods> = {
  "account.getPhoneVerificationOptions": {
    verb: "POST",
    input: object({ phoneNumber: e164 }),
    run({ backend, account }, { phoneNumber }) {
      // Only the account's own number is refused here; requireFreeNumber runs when the code is
      // sent.
      if (account.phoneNumber === phoneNumber) refuse("PHONE_ALREADY_LINKED");
      // Tiers are the outer loop, so all methods of the first tier come before those of the
      // second. Entries are not filtered by the tries left.
      const options = TIER_ORDER.flatMap((tier) =>
        offeredPhoneMethods(backend).map((method) => ({
          method,
          tier,
          left: triesLeft(backend, account, method, tier),
        })),
      );
      return { options, pack: { paid: account.phonePack !== undefined } };
    },
  },
  "account.sendConfirmPhoneCode": {
    verb: "POST",
    input: object({ phoneNumber: e164, codeType: id, tier: id }),
    run({ backend, account, device }, { phoneNumber, ...wanted }) {
      requireFreeNumber(backend, account, phoneNumber);
      // codeType and tier arrive as arbitrary ids. Looking them up in the offered lists narrows
      // them to known values, and whatever is not found is refused below.
      const method = offeredPhoneMethods(backend).find((offered) => offered === wanted.codeType);
      const tier = TIER_ORDER.find((offered) => offered === wanted.tier);
      if (!method || !tier) refuse("PHONE_METHOD_UNAVAILABLE");

      // The try is reserved before the challenge starts but spent only after it: if
      // startPhoneChallenge throws, spendTry is not reached.
      const spendTry = reserveTry(backend, account, method, tier);
      const asker = { userId: account.id, deviceId: device.id };
      const sent = startPhoneChallenge(backend, { purpose: "confirmPhone", ...asker, phoneNumber, method });
      spendTry();
      return sent;
    },
  },
  "account.getConfirmPhoneStatus": {
    verb: "GET",
    input: object({ authHash: id }),
    run(caller, { authHash }) {
      requirePhoneChecks(caller.backend);
      const challenge = phoneChallengeOf(caller, authHash, "confirmPhone");
      const status = callStatus(caller.backend, challenge);
      if (status === "pending") return { type: "phoneStatusPending" };
      if (status === "expired") return { type: "phoneStatusExpired" };
      // Any status but the two above counts as confirmed and links the number, so a new status
      // must be handled before this line.
      return { type: "phoneStatusConfirmed", ...confirmNumber(caller, challenge) };
    },
  },
  "account.confirmPhone": {
    verb: "POST",
    input: object({ authHash: id, code: text }),
    run(caller, { authHash, code }) {
      const challenge = phoneChallengeOf(caller, authHash, "confirmPhone");
      // The result is not looked at, so only an exception keeps confirmNumber from running.
      checkSmsCode(caller.backend, challenge, code);
      return confirmNumber(caller, challenge);
    },
  },
};
