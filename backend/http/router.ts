/*
 * Takes an HTTP request from its address to its answer. handleRequest works out the URL, hands the
 * exchange to route, turns what that throws into a JSON refusal, and logs a line if the settings
 * ask for it. route first applies what holds before any handler: the time limit for a body, the
 * check of host and origin, and the shared headers. Then it tries the paths in order; the first
 * match answers, and the static pages get what is left.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { API_PREFIX, APP_HUB_PATH } from "../../src/wire/constants";
import type { Backend } from "../backend";
import { CONSOLE_PATH, serveConsole } from "../console/page";
import { asRefusal, refuse } from "../core/refusal";
import { FONTS_PATH, serveFont } from "../fonts/fonts";
import { negotiate } from "../hub/negotiate";
import { MAPS_PATH, serveMap } from "../maps/maps";
import { OPERATOR_PATH, serveOperator } from "../operator/operator";
import { CABINET_PATH, serveCabinet } from "../payments/cabinet";
import type { BackendOptions } from "../settings";
import { STICKERS_PATH, serveSticker } from "../stickers/stickers";
import { serveApi } from "./api";
import { type Exchange, limitBodyTime, sendJson } from "./exchange";
import { serveAvatar, serveBlob } from "./files";
import { contentSecurityPolicy, refusalStatus, shareWithOrigin, urlOf } from "./origins";
import { serveBuildValues, servePage } from "./pages";
import { serveProfileLink } from "./profileLink";
import { serveTestEndpoint } from "./testEndpoints";
import { serveWebAuth } from "./webAuth";

async function route(backend: Backend, options: BackendOptions, exchange: Exchange): Promise<unknown> {
  const { method } = exchange.request;
  const path = exchange.url.pathname;
  const isUpload = path.startsWith("/blob/");
  // An upload may be large and its sender slow, so its body is exempt from the time limit.
  if (!isUpload) limitBodyTime(exchange.request);
  const refusal = refusalStatus(options, exchange.url, exchange.request.headers.origin);
  // Has to come before the handlers, so that a caller who is turned away changes nothing. The
  // status is 403 or 503, as refusalStatus decides.
  if (refusal) refuse("FORBIDDEN", {}, refusal);
  shareWithOrigin(exchange);
  if (!path.startsWith(API_PREFIX))
    exchange.response.setHeader("content-security-policy", contentSecurityPolicy(options));

  // Must follow shareWithOrigin, whose headers are what a browser's preflight asks for, and
  // precede the handlers, which would take it for a real request.
  if (method === "OPTIONS") return exchange.response.writeHead(204).end();
  if (path.startsWith(API_PREFIX)) return serveApi(backend, exchange);
  if (path === `${APP_HUB_PATH}/negotiate` && method === "POST") return negotiate(backend, exchange);
  if (isUpload) return serveBlob(backend, exchange);
  if (path === OPERATOR_PATH) return serveOperator(backend, exchange);
  if (path === CABINET_PATH) return serveCabinet(backend, exchange);
  if (path === "/web-auth") return serveWebAuth(backend, exchange);
  // When the test endpoints are off, such a path is like any unknown one: a POST is refused just
  // below, a GET looks for a page of that name.
  if (path.startsWith("/test/") && options.testEndpoints) return serveTestEndpoint(backend, exchange);

  // The handlers above get the request whatever its method. Those below only read, so a new one
  // that accepts a POST belongs above this line.
  if (method !== "GET" && method !== "HEAD") refuse("NOT_FOUND");
  if (path.startsWith("/avatars/")) return serveAvatar(backend, exchange);
  if (path.startsWith(MAPS_PATH)) return serveMap(backend, exchange);
  if (path.startsWith("/u/")) return serveProfileLink(exchange);
  if (path.startsWith(STICKERS_PATH)) return serveSticker(exchange);
  if (path.startsWith(FONTS_PATH)) return serveFont(exchange);
  if (path === CONSOLE_PATH) return serveConsole(backend, exchange);
  if (path === "/build-values.js") return serveBuildValues(backend, exchange, options.buildValues);
  return servePage(options.pages ?? refuse("NOT_FOUND"), exchange);
}

/** Never the query, which may hold a token, nor the ticket that is an upload's whole right, nor a tile's place. */
const pathForLog = (url: URL | undefined) =>
  url?.pathname.replace(/^\/(blob|maps\/tiles)\/.*/, "/$1/…") ?? "?";

/** Never rejects. */
export async function handleRequest(
  backend: Backend,
  options: BackendOptions,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const startedAt = performance.now();
  const url = urlOf(options, request);
  try {
    // The missing URL is refused inside the try, so that it too ends in an answer instead of a
    // rejection.
    await route(backend, options, { request, response, url: url ?? refuse("INPUT_INVALID") });
  } catch (error) {
    // A caller who hung up in the middle of a body is no crash.
    if (error === request.errored) return;
    // Once the headers are out, the status can no longer change, so the broken connection is what
    // tells the caller of the failure.
    const { status, body } = asRefusal(error, backend.log);
    if (response.headersSent) response.destroy();
    else sendJson(response, status, body);
  }
  if (!options.logRequests) return;
  const duration = Math.round(performance.now() - startedAt);
  backend.log(`${request.method} ${pathForLog(url)} ${response.statusCode} ${duration} ms`);
}
