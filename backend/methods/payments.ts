/*
 * Tells a client what it can buy and opens the cabinet where it pays. All three calls ask isOnSale
 * about the account and the product before they offer anything, so the options, the state of the
 * phone verification and the cabinet address follow the same rule.
 */
import { type PaymentsMethods, PREMIUM_SKUS } from "../../src/wire/payments";
import { nothing, object, oneOf, optional, text } from "../core/checks";
import { refuse } from "../core/refusal";
import { openCabinet } from "../payments/cabinet";
import { isOnSale, productOf } from "../payments/products";
import { e164, requireFreeNumber } from "../phoneChecks/numbers";
import type { Service } from "./method";

export const paymentsMethods: Service<keyof PaymentsMethods> = {
  "payments.getPaymentOptions": {
    verb: "GET",
    input: object({
      sku: oneOf("phoneVerification", "streakRestore", ...PREMIUM_SKUS),
      billingCountry: optional(text),
    }),
    // A product that is not on sale gives an empty list, not an error.
    run: ({ backend, account }, { sku }) => ({
      methods: isOnSale(backend, account, productOf(sku)) ? [{ type: "paymentMethodCabinet" }] : [],
    }),
  },
  "payments.getPhoneVerificationState": {
    verb: "GET",
    input: nothing,
    run({ backend, account }) {
      // This comes before the look at phonePack, so an account that has a pack is also told
      // "unavailable" while the product is not on sale.
      if (!isOnSale(backend, account, "phoneVerification")) return { type: "phoneVerificationUnavailable" };
      return { type: account.phonePack ? "phoneVerificationPaid" : "phoneVerificationUnpaid" };
    },
  },
  "account.exportCabinetToken": {
    verb: "POST",
    input: object({
      purpose: oneOf("phoneVerification", "streakRestore", "premium"),
      phoneNumber: optional(e164),
    }),
    run({ backend, account, origin }, { purpose, phoneNumber }) {
      // Nobody is to pay for a number that they could not take afterwards.
      if (purpose === "phoneVerification")
        requireFreeNumber(backend, account, phoneNumber ?? refuse("INPUT_INVALID"));
      // refuse throws, so no cabinet address is made for a product that is not on sale.
      if (!isOnSale(backend, account, purpose)) refuse("PAYMENT_METHOD_UNAVAILABLE");
      return { url: openCabinet(backend, origin, account, purpose) };
    },
  },
};
