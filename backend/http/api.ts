/*
 * Answers API calls: the path after the prefix picks a method from the table, its verb and the
 * app's build are checked, and invoke reads the input and runs it. Open methods run without an
 * account, while the others need a session before their body is read. Conditional methods answer
 * with an etag, so an unchanged result can go out as a bare 304.
 */
import type { IncomingMessage } from "node:http";
import type { MethodName } from "../../src/wire/api";
import { API_PREFIX, CONFIG_VERSION_HEADER, HARDWARE_HEADER } from "../../src/wire/constants";
import { appConfig } from "../accounts/configuration";
import type { Backend } from "../backend";
import { isRecord } from "../core/checks";
import { refuse } from "../core/refusal";
import { digest } from "../core/secrets";
import type { Method } from "../methods/method";
import { isMethodName, methods } from "../methods/table";
import { authenticate, requireAdmitted, requireLiveSession } from "../sessions/authenticate";
import { type Exchange, JSON_TYPE, MAX_JSON_BYTES, readInput, send, sendJson } from "./exchange";

/** Enough for any form. Of those who are signed in nowhere there may be any number, all sending at once. */
const MAX_ANONYMOUS_BYTES = 64 * 1024;

export function requireSupportedBuild(backend: Backend, { headers }: IncomingMessage): void {
  const minBuild = backend.state.refuseBelow;
  // A missing header becomes NaN, which is below nothing, so a caller that names no build passes.
  // With a minimum of 42, build 41 is refused and 42 is not.
  const isOutdated = Number(headers["x-app-build"]) < minBuild;
  if (!isOutdated) return;
  const { update } = appConfig(backend);
  const storeUrl = isRecord(update) && typeof update.storeUrl === "string" ? update.storeUrl : "";
  refuse("UPGRADE_REQUIRED", { minBuild, storeUrl });
}

function fingerprintOf({ headers }: IncomingMessage): string | undefined {
  // Node stores incoming header names in lower case, so the constant has to be lowered to match.
  const hardwareId = headers[HARDWARE_HEADER.toLowerCase()];
  return hardwareId ? digest(String(hardwareId)) : undefined;
}

async function invoke<Name extends MethodName>(backend: Backend, exchange: Exchange, name: Name) {
  const method: Method<Name> = methods[name];
  const { origin } = exchange.url;
  if (method.access === "open") {
    const input = await readInput(exchange, MAX_ANONYMOUS_BYTES);
    const fingerprint = fingerprintOf(exchange.request);
    return { answer: await method.run({ backend, origin, fingerprint }, method.input(input)) };
  }

  const { authorization } = exchange.request.headers;
  // First, or anybody could send long bodies; and once more, since the session may end while a slow one comes in.
  authenticate(backend, authorization);
  const input = await readInput(exchange, MAX_JSON_BYTES);
  const caller = authenticate(backend, authorization);
  requireLiveSession(caller, 403);
  // A method with "pending" access also serves a session that is not admitted yet; any other stops
  // here.
  if (method.access !== "pending") requireAdmitted(caller);
  return { answer: await method.run({ ...caller, origin }, method.input(input)), userId: caller.account.id };
}

function sendConditionally({ request, response }: Exchange, answer: unknown, userId = ""): void {
  const body = JSON.stringify(answer);
  // With the account in it, what one user has cached on a device never passes for the next one's.
  const etag = `"${digest(userId + body)}"`;
  // The method has run and its answer is serialised by now, so a match saves only the transfer.
  if (request.headers["if-none-match"] === etag)
    response.writeHead(304, { etag, "cache-control": "no-store" }).end();
  else send(response, 200, body, { etag, "content-type": JSON_TYPE });
}

export async function serveApi(backend: Backend, exchange: Exchange): Promise<void> {
  const { request, response, url } = exchange;
  const name = url.pathname.slice(API_PREFIX.length);
  // Both headers are set before the first check, so the health answer carries them too.
  response.setHeader(CONFIG_VERSION_HEADER, backend.configVersion);
  response.setHeader("date", new Date(backend.now()).toUTCString());
  if (name === "health") return sendJson(response, 200, {});
  if (!isMethodName(name)) refuse("NOT_FOUND");

  const { verb, conditional } = methods[name];
  if (request.method !== verb) refuse("NOT_FOUND", {}, 405);
  // Comes after the health answer, which an outdated app still gets, and before any of the body is
  // read.
  requireSupportedBuild(backend, request);
  const { answer, userId } = await invoke(backend, exchange, name);
  if (conditional) sendConditionally(exchange, answer, userId);
  else sendJson(response, 200, answer);
}
