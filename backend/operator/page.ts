/*
 * Builds the operator's page as one HTML document from the backend's present state: the codes
 * sent, then a section for each account that is not deleted. Each section offers the entries of
 * OPERATOR_ACTIONS that apply to the account, as forms that post back to the page. Nothing here
 * changes state.
 */
import { pinState } from "../accounts/pin";
import type { Backend } from "../backend";
import { type Html, html } from "../http/html";
import type { Account } from "../state/account";
import { OPERATOR_ACTIONS, type OperatorAction } from "./actions";

/**
 * Keyed by the type that pinState returns.
 */
const PIN_FACTS = {
  accountPinNone: "no PIN",
  accountPinSet: "PIN set",
  accountPinResetPending: "PIN reset pending",
};

export function operatorPage(backend: Backend, outcome?: string): Html {
  // A Map keeps the order of insertion, so reversing puts the accounts added last at the top. The
  // spread makes a new array, which reverse may then change in place.
  const accounts = [...backend.state.accounts.values()].filter(({ isDeleted }) => !isDeleted).reverse();
  // The refresh link carries the key alone, which drops the outcome of the last action from the
  // address.
  return html`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="data:,">
<title>Zuna operator</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.4 system-ui, sans-serif; }
  body { max-width: 46rem; margin: 2rem auto; padding: 0 1rem; overflow-wrap: anywhere; }
  table { width: 100%; border-collapse: collapse; }
  th, td { padding: .4rem .75rem .4rem 0; border-bottom: 1px solid #8884; text-align: left; }
  td:nth-child(3) { overflow-wrap: normal; }
  code, time, th { white-space: nowrap; }
  code { font-size: 1.15rem; font-weight: bold; }
  section, [role=status] { margin: .75rem 0; padding: .75rem 1rem; border-radius: .75rem; background: #8882; }
  [role=status] { background: #3a83; }
  h3 { margin: 0; }
  section p { margin: .2rem 0 .5rem; opacity: .75; }
  form { display: inline-flex; flex-wrap: wrap; gap: .4rem; margin: .2rem .4rem .2rem 0; }
  input, button { padding: .4rem .7rem; font: inherit; }
</style>
<h1>Zuna operator</h1>
<p>This page plays the world outside the app. <a href="${`?key=${backend.operatorKey}`}">Refresh</a></p>
${outcome && html`<p role="status">${outcome}</p>`}
<h2>Codes that were sent</h2>
${codesTable(backend)}
<h2>Accounts</h2>
${accounts.length > 0 ? accounts.map((account) => accountSection(backend, account)) : html`<p>None yet.</p>`}`;
}

/**
 * Puts a space before each capital and then lowers all: signUp becomes "sign up".
 */
const inWords = (camelCase: string) => camelCase.replace(/[A-Z]/g, " $&").toLowerCase();

function codesTable({ recentCodes }: Backend): Html {
  if (recentCodes.length === 0) return html`<p>None since the server started.</p>`;
  // toReversed copies, so the backend's own list keeps its order while the page shows the latest
  // code first. Characters 11 to 15 of an ISO time are hours and minutes: 2030-01-02T09:30:00Z
  // gives 09:30.
  const rows = recentCodes
    .toReversed()
    .map(
      ({ code, to, purpose, at }) =>
        html`<tr><td><code>${code}</code><td>${to}<td>${inWords(purpose)}<td><time>${at.slice(11, 16)}</time>`,
    );
  return html`<table><tr><th>Code<th>To<th>For<th>UTC${rows}</table>`;
}

function accountSection(backend: Backend, account: Account): Html {
  const { userName, displayName, email, role, pinRequired } = account;
  // pinRequired gives false when no PIN is required, and the filter below drops that before the
  // facts are joined.
  const facts = [email, role, PIN_FACTS[pinState(backend, account).type], pinRequired && "PIN required"];
  // An action without isOffered is always shown. The page may be out of date when a button is
  // pressed, so act in operator.ts asks isOffered again.
  const offered = OPERATOR_ACTIONS.filter(({ isOffered }) => isOffered?.(backend, account) ?? true);
  return html`<section aria-label="@${userName}">
  <h3>${displayName} @${userName}</h3>
  <p>${facts.filter(Boolean).join(" · ")}</p>
  ${offered.map((action) => actionForm(action, account))}
</section>`;
}

/**
 * The form names no address, so it posts to the page's own, whose query holds the key. The label
 * is also the button's value, by which the server finds the action, so labels have to be unique.
 */
function actionForm({ label, field }: OperatorAction, { id }: Account): Html {
  return html`<form method="post">
    <input type="hidden" name="userId" value="${id}">
    ${field && html`<input name="text" aria-label="${field}" placeholder="${field}" required>`}
    <button name="action" value="${label}">${label}</button>
  </form>`;
}
