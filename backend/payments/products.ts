// This folder sells the three things that cost money. No money moves: whatever is confirmed in the cabinet counts
// as paid.

import type { PremiumSku, Product, Sku } from "../../src/wire/payments";
import { limitsOf, raiseConfigVersion } from "../accounts/configuration";
import type { Backend } from "../backend";
import { iso } from "../core/time";
import { offeredPhoneMethods } from "../phoneChecks/numbers";
import { addPhonePack } from "../phoneChecks/tries";
import type { Account } from "../state/account";
import { appendUpdate } from "../updates/log";

const PREMIUM_MONTHS: Record<PremiumSku, number> = { "premium.1m": 1, "premium.6m": 6, "premium.12m": 12 };

export const productOf = (sku: Sku): Product =>
  sku === "phoneVerification" || sku === "streakRestore" ? sku : "premium";

export function isOnSale(backend: Backend, account: Account, product: Product): boolean {
  if (product === "phoneVerification") return offeredPhoneMethods(backend).length > 0;
  return product === "premium" || limitsOf(account).streakRestores.paidEnabled;
}

/** The account changes first, because a waiting screen repeats its request as soon as it hears of the payment. */
export function deliver(backend: Backend, account: Account, sku: Sku): void {
  if (sku === "phoneVerification") addPhonePack(account);
  else if (sku === "streakRestore") addRestoreCredit(account);
  else extendPremium(backend, account, PREMIUM_MONTHS[sku]);

  const product = productOf(sku);
  if (product !== "phoneVerification") raiseConfigVersion(backend);
  appendUpdate(backend, account, { type: "updatePayment", product });
  if (product === "premium") appendUpdate(backend, account, { type: "updatePremium" });
}

function addRestoreCredit(account: Account): void {
  const restores = limitsOf(account).streakRestores;
  account.limits.streakRestores = { ...restores, credits: restores.credits + 1 };
}

/** A month from the 31st ends on the last day of a shorter month. */
function addMonths(time: number, months: number): number {
  const date = new Date(time);
  const day = date.getUTCDate();
  date.setUTCMonth(date.getUTCMonth() + months);
  if (date.getUTCDate() !== day) date.setUTCDate(0);
  return date.getTime();
}

function extendPremium({ now }: Backend, account: Account, months: number): void {
  const { type, validUntil } = limitsOf(account).premium;
  // A payment must not give an end to a premium that has none.
  if (type === "premiumActive" && !validUntil) return;
  const from = Math.max(now(), validUntil ? Date.parse(validUntil) : 0);
  account.limits.premium = {
    type: "premiumActive",
    validUntil: iso(addMonths(from, months)),
    source: "payment",
  };
}

export function endLapsedPremium(backend: Backend, account: Account): void {
  const validUntil = account.limits.premium?.validUntil;
  if (!validUntil || Date.parse(validUntil) > backend.now()) return;
  account.limits.premium = { type: "premiumInactive" };
  raiseConfigVersion(backend);
  appendUpdate(backend, account, { type: "updatePremium" });
}

export function erasePurchases({ state }: Backend, account: Account): void {
  account.limits = {};
  account.phonePack = undefined;
  for (const [key, { userId }] of state.cabinetVisits)
    if (userId === account.id) state.cabinetVisits.delete(key);
}
