/*
 * Sells one product through a page whose address works for a single purchase. `openCabinet` stores
 * a visit under the digest of a random token and puts the token itself into the address.
 * `serveCabinet` digests the token that comes back to find the visit, shows the offer, and on a
 * POST delivers or cancels, ends the visit and leads back to the app.
 */
import { PAYMENT_RETURN_URL, PREMIUM_SKUS, type Product, type Sku } from "../../src/wire/payments";
import { accountOf } from "../accounts/accounts";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { digest, randomToken } from "../core/secrets";
import { findUnexpired, MINUTE_MS } from "../core/time";
import { openingProfile, sendToApp } from "../http/backToApp";
import { type Exchange, HTML_TYPE, readBody, send } from "../http/exchange";
import type { Html } from "../http/html";
import type { Account } from "../state/account";
import { offerPage, spentPage } from "./cabinetPage";
import { deliver } from "./products";

export const CABINET_PATH = "/cabinet";

/**
 * Counted from the opening of the cabinet; viewing the page does not prolong it.
 */
const VISIT_LIFE_MS = 30 * MINUTE_MS;
const MAX_FORM_BYTES = 1024;

/**
 * The same list fills the form and bounds what a POST may buy.
 */
const skusOf = (product: Product): readonly Sku[] => (product === "premium" ? PREMIUM_SKUS : [product]);

/** The address is the whole right to buy that one product for that one account, once. */
export function openCabinet(
  { state, now }: Backend,
  origin: string,
  account: Account,
  product: Product,
): string {
  const token = randomToken();
  state.cabinetVisits.set(digest(token), { userId: account.id, product, expiresAt: now() + VISIT_LIFE_MS });
  return `${origin}${CABINET_PATH}?t=${token}`;
}

export async function serveCabinet(backend: Backend, exchange: Exchange): Promise<void> {
  const { request, response, url } = exchange;
  const language = request.headers["accept-language"]?.startsWith("ru") ? "ru" : "en";
  const show = (status: number, { markup }: Html) =>
    send(response, status, markup, { "content-type": HTML_TYPE, "referrer-policy": "same-origin" });

  // The body is read first, so that nothing is awaited between finding the visit and ending it.
  const form = new URLSearchParams((await readBody(request, MAX_FORM_BYTES)).toString());
  const key = digest(url.searchParams.get("t") ?? "");
  const visit = findUnexpired(backend.state.cabinetVisits, key, backend.now());
  // Unknown, expired and used addresses all get the same answer.
  if (!visit) return show(410, spentPage(language));
  const account = accountOf(backend, visit.userId);
  const skus = skusOf(visit.product);
  if (request.method !== "POST") {
    // The first profile found stays, so a later view cannot change where the buyer returns to.
    visit.profile ??= openingProfile(exchange);
    return show(200, offerPage(language, account, visit.product, skus));
  }

  if (form.get("action") === "pay") {
    // A sku of another product is refused before the visit is deleted, so the address can still be
    // used.
    deliver(backend, account, skus.find((sku) => sku === form.get("sku")) ?? refuse("INPUT_INVALID"));
  }
  // Cancelling ends the visit too.
  backend.state.cabinetVisits.delete(key);
  sendToApp(exchange, PAYMENT_RETURN_URL, visit.profile);
}
