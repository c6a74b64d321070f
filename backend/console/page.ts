/*
 * Serves the sign-in page of the console, where a browser shows a QR code and a code to type until
 * an administrator approves the request. A first visit creates the request and is redirected to an
 * address that carries its id. From then on the page reloads itself and looks the request up
 * afresh, so the approval reaches the browser without any script.
 */
import qrcode from "qrcode-generator";
import { ADMIN_QR_PREFIX } from "../../src/wire/linking";
import { accountOf } from "../accounts/accounts";
import type { Backend } from "../backend";
import { type Exchange, HTML_TYPE, send } from "../http/exchange";
import { type Html, html } from "../http/html";
import type { ConsoleLogin } from "../state/moreDevices";
import { findConsoleLogin, startConsoleLogin } from "./logins";

export const CONSOLE_PATH = "/console";

const RELOAD_SECONDS = 2;
/**
 * The browser chooses this header freely, and it is stored with the request and passed on to the
 * approver, so its length is capped.
 */
const MAX_USER_AGENT_LENGTH = 512;
const QR_MODULE_PIXELS = 6;

/** A visit without a living request is led to a new one, so a code that has run out is replaced by itself. */
export function serveConsole(backend: Backend, { request, response, url }: Exchange): void {
  const login = findConsoleLogin(backend, url.searchParams.get("request") ?? "");
  if (login) {
    const content = login.approvedBy ? approval(backend, login.approvedBy) : invitation(login);
    send(response, 200, page(content).markup, { "content-type": HTML_TYPE });
    return;
  }
  const userAgent = request.headers["user-agent"]?.slice(0, MAX_USER_AGENT_LENGTH);
  const { id } = startConsoleLogin(backend, { userAgent, ip: request.socket.remoteAddress });
  // The redirect puts the id into the address, so later reloads look up this request and do not
  // create another one every two seconds.
  send(response, 303, "", { location: `${CONSOLE_PATH}?request=${id}` });
}

function invitation({ token, code }: ConsoleLogin): Html {
  // Type number 0 lets the library choose the smallest QR size that holds the data, so the data
  // must be added before make() is called.
  const qr = qrcode(0, "M");
  qr.addData(`${ADMIN_QR_PREFIX}t=${encodeURIComponent(token)}`);
  qr.make();
  // A refresh without an address reloads the current one, with the request id in it. The approval
  // page has no such tag, so the reloading ends there.
  return html`<meta http-equiv="refresh" content="${RELOAD_SECONDS}">
<p>On an administrator’s primary phone open Settings → Privacy → Devices → Link device, and scan this code.</p>
<img alt="QR code" src="${qr.createDataURL(QR_MODULE_PIXELS)}">
<p>Or type there:</p>
<code>${code}</code>`;
}

function approval(backend: Backend, userId: string): Html {
  const { displayName, userName } = accountOf(backend, userId);
  return html`<p role="status">Signed in. Approved by ${displayName} @${userName}.</p>
<p>This server’s console has nothing more to show. <a href="${CONSOLE_PATH}">Start again</a></p>`;
}

/**
 * The empty data icon keeps the browser from asking the server for a favicon.
 */
const page = (content: Html) => html`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="data:,">
<title>Zuna admin console</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.4 system-ui, sans-serif; }
  body { max-width: 26rem; margin: 10vh auto; padding: 0 1rem; text-align: center; overflow-wrap: anywhere; }
  img { max-width: 100%; border-radius: .75rem; image-rendering: pixelated; }
  code { font-size: 1.6rem; font-weight: bold; user-select: all; }
  [role=status] { padding: .75rem 1rem; border-radius: .75rem; background: #3a83; }
</style>
<h1>Zuna admin console</h1>
${content}`;
