import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http";
import { parseJson } from "../core/checks";
import { refuse } from "../core/refusal";
import { MINUTE_MS } from "../core/time";

export const MAX_JSON_BYTES = 2 * 1024 * 1024;
/** Ample for any form, call or batch on a slow line. Only uploads take longer, and they are never held in memory. */
const BODY_LIMIT_MS = MINUTE_MS;

export const JSON_TYPE = "application/json; charset=utf-8";
export const HTML_TYPE = "text/html; charset=utf-8";
export const SCRIPT_TYPE = "text/javascript; charset=utf-8";
export const CACHE_FOR_GOOD = "public, max-age=31536000, immutable";

export interface Exchange {
  request: IncomingMessage;
  response: ServerResponse;
  url: URL;
}

/** Hangs up on a caller who is still sending then, whether the call has been answered or not. */
export function limitBodyTime(request: IncomingMessage): void {
  const timer = setTimeout(() => {
    if (!request.complete) request.destroy(new Error("the body took too long"));
  }, BODY_LIMIT_MS);
  request.once("close", () => clearTimeout(timer));
}

export async function readBody(request: IncomingMessage, maxBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let bytes = 0;
  // Read to the end even when it is too much: a client that is cut off while sending never sees the refusal.
  for await (const chunk of request) {
    bytes += chunk.length;
    if (bytes <= maxBytes) chunks.push(chunk);
  }
  return bytes <= maxBytes ? Buffer.concat(chunks) : refuse("INPUT_INVALID", { limit: maxBytes }, 413);
}

function readQuery({ searchParams }: URL): unknown {
  const members = [...new Set(searchParams.keys())].map((key) => {
    const values = searchParams.getAll(key);
    return [key, values.length === 1 ? values[0] : values];
  });
  return Object.fromEntries(members);
}

/** The query of a GET or the JSON body of anything else, still unchecked. */
export async function readInput({ request, url }: Exchange, maxBytes: number): Promise<unknown> {
  if (request.method === "GET") return readQuery(url);
  const body = await readBody(request, maxBytes);
  return body.length === 0 ? {} : parseJson(body.toString());
}

export function send(
  response: ServerResponse,
  status: number,
  body: string | Buffer,
  headers: OutgoingHttpHeaders,
) {
  response.writeHead(status, {
    "cache-control": "no-store",
    "content-length": Buffer.byteLength(body),
    "x-content-type-options": "nosniff",
    ...headers,
  });
  response.end(body);
}

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  send(response, status, JSON.stringify(body), { "content-type": JSON_TYPE });
}
