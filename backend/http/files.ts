import { once } from "node:events";
import type { OutgoingHttpHeaders, ServerResponse } from "node:http";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { digest } from "../core/secrets";
import { findUnexpired } from "../core/time";
import { uploadedSize } from "../files/blobs";
import { CACHE_FOR_GOOD, type Exchange, sendJson } from "./exchange";

/** PUT and GET /blob/<ticket> */
export function serveBlob(backend: Backend, exchange: Exchange): Promise<void> {
  const token = digest(exchange.url.pathname.split("/")[2] ?? "");
  if (exchange.request.method === "PUT") return receiveUpload(backend, exchange, token);
  return exchange.request.method === "GET" ? serveDownload(backend, exchange, token) : refuse("FORBIDDEN");
}

/** GET /avatars/<owner id>/<file name>, open to all. */
export async function serveAvatar(backend: Backend, { response, url }: Exchange): Promise<void> {
  const [, , ownerId = "", fileName = ""] = url.pathname.split("/");
  // Only a name that the server has made is in the table, so only such a name reaches the store.
  if (backend.state.blobs.get(fileName)?.pictureOf !== ownerId) refuse("NOT_FOUND");
  await stream(backend, response, fileName, {
    "content-type": fileName.endsWith(".mp4") ? "video/mp4" : "image/jpeg",
    "cache-control": CACHE_FOR_GOOD,
  });
}

async function receiveUpload({ state, blobs, now }: Backend, { request, response }: Exchange, token: string) {
  const { name, size } = findUnexpired(state.uploadTickets, token, now()) ?? refuse("FORBIDDEN");

  async function* announcedBytes() {
    let received = 0;
    // Too much is read to its end as well: a client that is cut off while sending never sees the refusal.
    for await (const piece of request) {
      received += piece.length;
      if (received <= size) yield piece;
    }
    if (received !== size) refuse("INPUT_INVALID", { limit: size }, received > size ? 413 : 400);
    // The ticket is spent only now, so that an upload which broke off can be tried again. Of two at once, one wins.
    if (!state.uploadTickets.delete(token)) refuse("FORBIDDEN");
  }

  await blobs.write(name, announcedBytes());
  const blob = state.blobs.get(name);
  if (!blob) {
    await blobs.remove(name);
    refuse("FORBIDDEN");
  }
  blob.size = size;
  sendJson(response, 200, {});
}

/** A download that broke off takes a new address, and goes on there with `Range: bytes=<what it has>-`. */
function serveDownload(backend: Backend, { request, response }: Exchange, token: string): Promise<void> {
  const { downloadTickets } = backend.state;
  const { name } = findUnexpired(downloadTickets, token, backend.now()) ?? refuse("FORBIDDEN");
  downloadTickets.delete(token);
  const [, start] = /^bytes=(\d+)-$/.exec(request.headers.range ?? "") ?? [];
  const headers = { "content-type": "application/octet-stream", "cache-control": "no-store" };
  return stream(backend, response, name, headers, Number(start ?? 0));
}

async function stream(
  backend: Backend,
  response: ServerResponse,
  name: string,
  headers: OutgoingHttpHeaders,
  start = 0,
) {
  const size = uploadedSize(backend, name) ?? refuse("NOT_FOUND");
  if (start > 0 && start >= size) refuse("INPUT_INVALID", {}, 416);
  // An answer that waits behind others on its line has no socket yet. Its file would stay open for good if the caller hung
  // up meanwhile.
  if (!response.socket) await once(response, "socket");
  const content = backend.blobs.read(name, start);
  try {
    // A file that cannot be read fails here, while the answer can still say so.
    await once(content, "readable");
    response.writeHead(start > 0 ? 206 : 200, {
      ...headers,
      ...(start > 0 && { "content-range": `bytes ${start}-${size - 1}/${size}` }),
      "content-length": size - start,
      "x-content-type-options": "nosniff",
    });
    content.on("error", () => response.destroy()).pipe(response);
    if (!response.closed) await once(response, "close");
  } finally {
    content.destroy();
  }
}
