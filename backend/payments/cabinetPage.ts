/*
 * Renders the cabinet's two pages, the offer and the notice for a spent address, in Russian or
 * English. Both pass their content through `page`, which adds the common frame and styles. The
 * offer's form sends back `sku` and `action`, the two fields that `serveCabinet` reads.
 */
import type { Product, Sku } from "../../src/wire/payments";
import { type Html, html } from "../http/html";
import type { Account } from "../state/account";

/**
 * Products and skus are themselves keys here, because `offerPage` looks up `texts[product]` and
 * `texts[sku]`. A new one needs its text in both languages.
 */
const TEXTS = {
  ru: {
    title: "Личный кабинет",
    phoneVerification: "Подтверждение номера",
    streakRestore: "Восстановление серии",
    premium: "Zuna Premium",
    "premium.1m": "1 месяц",
    "premium.6m": "6 месяцев",
    "premium.12m": "12 месяцев",
    noMoney: "Это пробная оплата: деньги не списываются.",
    pay: "Оплатить",
    cancel: "Отмена",
    spent: "Эта ссылка больше не действует. Вернитесь в приложение и откройте кабинет снова.",
  },
  en: {
    title: "Account page",
    phoneVerification: "Phone number verification",
    streakRestore: "Streak restore",
    premium: "Zuna Premium",
    "premium.1m": "1 month",
    "premium.6m": "6 months",
    "premium.12m": "12 months",
    noMoney: "This is a trial payment: no money moves.",
    pay: "Pay",
    cancel: "Cancel",
    spent: "This link no longer works. Go back to the app and open the account page again.",
  },
};

type Language = keyof typeof TEXTS;

/**
 * All styles are inline and the icon is an empty data address, so the browser has nothing further
 * to fetch. `content` has to be `Html`, since a plain string would be escaped like the display
 * name.
 */
const page = (language: Language, content: Html) => html`<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="data:,">
<title>${TEXTS[language].title}</title>
<style>
  :root { color-scheme: light dark; accent-color: #2f66d0; font: 16px/1.4 system-ui, sans-serif; }
  body { max-width: 22rem; margin: 12vh auto; padding: 0 1rem; overflow-wrap: anywhere; }
  h1 { margin: .25rem 0 1rem; font-size: 1.6rem; line-height: 1.2; }
  p { margin: 1rem 0 0; opacity: .75; }
  label, button { display: block; box-sizing: border-box; width: 100%; margin-top: .5rem; padding: .8rem 1rem;
    border: 0; border-radius: .75rem; background: #8882; color: inherit; font: inherit; cursor: pointer; }
  input { margin: 0 .75rem 0 0; }
  button[value=pay] { margin-top: 1.5rem; background: #2f66d0; color: #fff; font-weight: 600; }
</style>
<main>${content}</main>`;

export const spentPage = (language: Language) =>
  page(language, html`<h1>${TEXTS[language].title}</h1><p>${TEXTS[language].spent}</p>`);

/**
 * The form names no action, so the browser posts to the address of the page itself, and the token
 * in its query comes back with the choice.
 */
export function offerPage(
  language: Language,
  account: Account,
  product: Product,
  skus: readonly Sku[],
): Html {
  const texts = TEXTS[language];
  // A single sku needs no choice and travels in a hidden field. With several, the first radio
  // button is preselected, so that a submitted form carries a sku.
  const choices = skus.map((sku, index) =>
    skus.length === 1
      ? html`<input type="hidden" name="sku" value="${sku}">`
      : html`<label><input type="radio" name="sku" value="${sku}" ${index === 0 && "checked"}>${texts[sku]}</label>`,
  );
  // Both buttons are named `action`, and a browser sends only the value of the one pressed.
  return page(
    language,
    html`<p>${texts.title} · ${account.displayName} @${account.userName}</p>
<h1>${texts[product]}</h1>
<form method="post">
  ${choices}
  <p>${texts.noMoney}</p>
  <button name="action" value="pay">${texts.pay}</button>
  <button name="action" value="cancel">${texts.cancel}</button>
</form>`,
  );
}
