/*
 * Plays the part of a sign-in provider in the browser. A request names its visit by the `state` in
 * the query; without a known visit the page says that the sign-in has expired. A visit without an
 * account name gets the form, which posts back to the same address, query included. Once a name
 * arrives, finishInBrowser gives a code, and sendToApp takes it back to the app.
 */
import { findVisit, finishInBrowser } from "../accounts/providerVisits";
import type { Backend } from "../backend";
import { openingProfile, sendToApp } from "./backToApp";
import { type Exchange, HTML_TYPE, readBody, send } from "./exchange";

const MAX_FORM_BYTES = 1024;
const RETURN_LINK = "zuna://auth/google";

const TEXTS = {
  ru: {
    title: "Вход через браузер",
    account: "Имя аккаунта или e-mail",
    submit: "Продолжить",
    expired: "Время входа истекло. Вернитесь в приложение и попробуйте снова.",
  },
  en: {
    title: "Sign in with the browser",
    account: "Account name or e-mail",
    submit: "Continue",
    expired: "This sign-in has expired. Go back to the app and try again.",
  },
};

type Language = keyof typeof TEXTS;

const page = (language: Language, content: string) => `<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="data:,">
<title>${TEXTS[language].title}</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.4 system-ui, sans-serif; }
  body { max-width: 22rem; margin: 15vh auto; padding: 0 1rem; }
  input, button { box-sizing: border-box; width: 100%; margin-top: .5rem; padding: .75rem; font: inherit; }
</style>
<h1>${TEXTS[language].title}</h1>
${content}`;

const form = (language: Language) => `<form method="post">
  <label>${TEXTS[language].account}<input name="account" required autofocus maxlength="100"></label>
  <button>${TEXTS[language].submit}</button>
</form>`;

/** Stands in for the provider's own page: whoever the visitor says they are, they are. */
export async function serveWebAuth(backend: Backend, exchange: Exchange): Promise<void> {
  const { request, response, url } = exchange;
  // Only the start of the header counts: "ru-RU,en" gives Russian, "en,ru" English.
  const language = request.headers["accept-language"]?.startsWith("ru") ? "ru" : "en";
  const show = (status: number, content: string) =>
    send(response, status, page(language, content), { "content-type": HTML_TYPE });

  // A GET normally has no body, so no field is found and the form is shown below.
  const fields = new URLSearchParams((await readBody(request, MAX_FORM_BYTES)).toString());
  const state = url.searchParams.get("state") ?? "";
  const visit = findVisit(backend, "google", state);
  if (!visit) return show(410, `<p>${TEXTS[language].expired}</p>`);
  // Settled by the first request of the visit and kept, so that submitting the form does not
  // choose anew.
  visit.profile ??= openingProfile(exchange);
  const account = fields.get("account")?.trim();
  // A name of nothing but spaces is empty after trimming and brings the form back.
  if (!account) return show(200, form(language));

  const link = `${RETURN_LINK}?code=${encodeURIComponent(finishInBrowser(visit, state, account))}`;
  sendToApp(exchange, link, visit.profile);
}
