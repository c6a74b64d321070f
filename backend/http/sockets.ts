import type { Server } from "node:http";
import { type WebSocket, WebSocketServer } from "ws";
import { APP_HUB_PATH, MAX_HUB_MESSAGE_BYTES, PUSH_PATH } from "../../src/wire/constants";
import { ROOMS_PATH } from "../../src/wire/rooms";
import type { Backend } from "../backend";
import { findRoomRules } from "../calls/roomRules";
import { serveHubSocket } from "../hub/hubSocket";
import { redeemTicket } from "../hub/negotiate";
import { servePushSocket } from "../push/pushSocket";
import { serveRoomSocket } from "../rooms/roomSocket";
import type { BackendOptions } from "../settings";
import { urlOf } from "./exchange";
import { isWelcome } from "./origins";

/** Far above the limit for one message: a client puts all that it sends in one turn into one frame. */
const MAX_FRAME_BYTES = 16 * MAX_HUB_MESSAGE_BYTES;
/** A phone only tells its push service what has arrived, and anybody may pass for a phone. */
const MAX_PUSH_FRAME_BYTES = 1024;

function handlerFor(backend: Backend, url: URL | undefined): ((socket: WebSocket) => void) | undefined {
  if (url?.pathname === APP_HUB_PATH) {
    const caller = redeemTicket(backend, url.searchParams.get("id") ?? "");
    return caller && ((socket) => serveHubSocket(caller, socket));
  }
  if (url?.pathname.startsWith(ROOMS_PATH))
    return (socket) => serveRoomSocket(backend, socket, url, findRoomRules);
  const token = url?.pathname === PUSH_PATH && url.searchParams.get("token");
  return token ? (socket) => servePushSocket(backend, socket, token) : undefined;
}

const closeAll = (sockets: WebSocketServer) =>
  new Promise<void>((resolve) => {
    sockets.close(() => resolve());
    for (const socket of sockets.clients) socket.terminate();
  });

/** Gives the function that drops them all. */
export function acceptSockets(
  backend: Backend,
  options: BackendOptions,
  server: Server,
): () => Promise<void> {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES });
  const pushSockets = new WebSocketServer({ noServer: true, maxPayload: MAX_PUSH_FRAME_BYTES });
  const logError = (error: Error) => backend.log(`socket failed: ${error.message}`);

  server.on("upgrade", (request, stream, head) => {
    const url = urlOf(request);
    const isForeign = !url || !isWelcome(options, url, request.headers.origin);
    const serve = !isForeign && handlerFor(backend, url);
    if (!serve) {
      stream.on("error", logError);
      const status = isForeign ? "403 Forbidden" : "404 Not Found";
      stream.end(`HTTP/1.1 ${status}\r\nConnection: close\r\n\r\n`, () => stream.destroy());
      return;
    }
    const accepting = url.pathname === PUSH_PATH ? pushSockets : sockets;
    accepting.handleUpgrade(request, stream, head, (socket) => serve(socket.on("error", logError)));
  });

  return async () => {
    await Promise.all([sockets, pushSockets].map(closeAll));
  };
}
