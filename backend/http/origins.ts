import type { IncomingMessage } from "node:http";
import type { BackendOptions } from "../settings";
import type { Exchange } from "./exchange";

// Every page that is open in a browser on this machine can reach the loopback address, and the outside
// sign-in believes anybody. So the server talks only to its own pages and to those that the settings name.

const LOOPBACK = /^(::1|(::ffff:)?127\.[\d.]+)$/;
const LOCAL_HOST = /^(localhost|\[::1\]|127(\.\d+){3})$/;

const CROSS_ORIGIN_HEADERS = {
  // The hub's client negotiates with credentials, so "*" would not do as the origin.
  "access-control-allow-credentials": "true",
  "access-control-allow-methods": "GET, POST, PUT, OPTIONS",
  "access-control-allow-headers": [
    "Authorization, Content-Type, If-None-Match, Range, X-Requested-With, X-SignalR-User-Agent, X-Resource-Token",
    "X-App-Lang, X-App-Country, X-App-Store, X-App-Version, X-App-Build, X-App-Hardware",
  ].join(", "),
  "access-control-expose-headers": "etag, x-config-version, content-length, date",
};

/** What is no web address is left out. */
function parseAll(addresses: (string | undefined)[]): URL[] {
  return addresses
    .flatMap((address) => (address && URL.canParse(address) ? new URL(address) : []))
    .filter(({ protocol }) => protocol === "http:" || protocol === "https:");
}

/**
 * With the origin by which the caller knows this server, which behind a proxy is not where it listens. Whether that proxy
 * speaks https is told by the settings, and not by the request, which anybody can write.
 */
export function urlOf(
  { allowedOrigins = [] }: BackendOptions,
  { url, headers }: IncomingMessage,
): URL | undefined {
  const isSecure = parseAll(allowedOrigins).some(({ origin }) => origin === `https://${headers.host}`);
  const address = `${isSecure ? "https" : "http"}://${headers.host}${url}`;
  return URL.canParse(address) ? new URL(address) : undefined;
}

/**
 * With which status a caller is turned away, if at all. The host counts too: a site that points its own name at this
 * machine calls as the same origin. But it may also be a proxy's that the settings name no longer, whose phones a 403
 * would sign out; with a 503 they wait.
 */
export function refusalStatus(
  { allowedOrigins = [] }: BackendOptions,
  url: URL,
  origin = url.origin,
): 403 | 503 | undefined {
  const allowed = parseAll(allowedOrigins);
  if (!LOCAL_HOST.test(url.hostname) && !allowed.some(({ host }) => host === url.host)) return 503;
  return origin === url.origin || allowed.some((other) => other.origin === origin) ? undefined : 403;
}

/** The test endpoints and the operator's page are closed even to the origins that the settings let in. */
export function isFromThisMachine({ request, url }: Exchange): boolean {
  const { origin = url.origin } = request.headers;
  const isOwnPage = origin === url.origin && LOCAL_HOST.test(url.hostname);
  return isOwnPage && LOOPBACK.test(request.socket.remoteAddress ?? "");
}

/** For a request that is welcome: lets a page of another origin read the answer. */
export function shareWithOrigin({ request, response, url }: Exchange): void {
  const { origin } = request.headers;
  response.setHeader("vary", "Origin");
  if (!origin || origin === url.origin) return;
  response.setHeader("access-control-allow-origin", origin);
  for (const [name, value] of Object.entries(CROSS_ORIGIN_HEADERS)) response.setHeader(name, value);
}

/** The nonce is for the development server, which puts a script of its own into the page. */
export function contentSecurityPolicy(
  { buildValues = {}, outsideAddresses = [], mapStyles = {} }: Partial<BackendOptions>,
  scriptNonce?: string,
): string {
  const servers = [buildValues.API_BASE_URL, ...(buildValues.API_FALLBACK_URLS?.split(",") ?? [])];
  const outside = [
    ...new Set(
      parseAll([...servers, ...outsideAddresses, mapStyles.light, mapStyles.dark]).map(
        ({ origin }) => origin,
      ),
    ),
  ];
  const content = ["'self'", "blob:", "data:", ...outside];
  const directives = {
    "default-src": content,
    "connect-src": [...content, ...outside.map((origin) => origin.replace("http", "ws"))],
    "script-src": ["'self'", "'wasm-unsafe-eval'", ...(scriptNonce ? [`'nonce-${scriptNonce}'`] : [])],
    "worker-src": ["'self'", "blob:"],
    // The toolkit writes its styles into the page.
    "style-src": ["'self'", "'unsafe-inline'"],
    "object-src": ["'none'"],
    "base-uri": ["'none'"],
    "form-action": ["'self'"],
    "frame-src": ["'self'"],
    "frame-ancestors": ["'self'"],
  };
  return Object.entries(directives)
    .map(([name, sources]) => [name, ...sources].join(" "))
    .join("; ");
}
