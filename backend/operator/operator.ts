// Nothing is mailed here and nobody sits in an office. The operator's page shows what would have been sent, and
// does what the world outside would do. It answers on this machine only, under a key that each start makes anew.

import { accountOf } from "../accounts/accounts";
import type { Backend } from "../backend";
import { asRefusal, refuse } from "../core/refusal";
import { sameSecret } from "../core/secrets";
import { type Exchange, HTML_TYPE, readBody, send } from "../http/exchange";
import { isFromThisMachine } from "../http/origins";
import { OPERATOR_ACTIONS } from "./actions";
import { operatorPage } from "./page";

export const OPERATOR_PATH = "/operator";

const MAX_FORM_BYTES = 64 * 1024;

const HEADERS = {
  "content-type": HTML_TYPE,
  "content-security-policy":
    "default-src 'none'; style-src 'unsafe-inline'; img-src data:; frame-ancestors 'none'",
  // The address holds the key.
  "referrer-policy": "same-origin",
};

export async function serveOperator(backend: Backend, exchange: Exchange): Promise<void> {
  const { request, response, url } = exchange;
  const hasKey = sameSecret(url.searchParams.get("key") ?? "", backend.operatorKey);
  if (!hasKey || !isFromThisMachine(exchange)) refuse("NOT_FOUND");

  if (request.method === "POST") {
    const form = new URLSearchParams((await readBody(request, MAX_FORM_BYTES)).toString());
    url.searchParams.set("outcome", await act(backend, form));
    // The browser then shows a page of its own, and reloading that does not repeat the action.
    return send(response, 303, "", { location: `?${url.searchParams}` });
  }
  const outcome = url.searchParams.get("outcome") ?? undefined;
  send(response, 200, operatorPage(backend, outcome).markup, HEADERS);
}

/** Gives the line that tells what came of it. */
async function act(backend: Backend, form: URLSearchParams): Promise<string> {
  try {
    const action = OPERATOR_ACTIONS.find(({ label }) => label === form.get("action")) ?? refuse("NOT_FOUND");
    const account = accountOf(backend, form.get("userId") ?? "");
    if (account.isDeleted || action.isOffered?.(backend, account) === false) refuse("FORBIDDEN");
    await action.run(backend, account, form.get("text") ?? "");
    return `Done: ${action.label}, for @${account.userName}.`;
  } catch (error) {
    return `Not done: ${asRefusal(error, backend.log).body.error}.`;
  }
}
