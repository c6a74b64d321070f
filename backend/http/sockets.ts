import type { Server } from "node:http";
import { type WebSocket, WebSocketServer } from "ws";
import { APP_HUB_PATH, MAX_HUB_MESSAGE_BYTES, PUSH_PATH } from "../../src/wire/constants";
import type { Backend } from "../backend";
import { serveHubSocket } from "../hub/hubSocket";
import { redeemTicket } from "../hub/negotiate";
import { servePushSocket } from "../push/pushSocket";
import { urlOf } from "./exchange";

/** Far above the limit for one message: a client puts all that it sends in one turn into one frame. */
const MAX_FRAME_BYTES = 16 * MAX_HUB_MESSAGE_BYTES;

function handlerFor(backend: Backend, url: URL | undefined): ((socket: WebSocket) => void) | undefined {
  if (url?.pathname === APP_HUB_PATH) {
    const caller = redeemTicket(backend, url.searchParams.get("id") ?? "");
    return caller && ((socket) => serveHubSocket(caller, socket));
  }
  const token = url?.pathname === PUSH_PATH && url.searchParams.get("token");
  return token ? (socket) => servePushSocket(backend, socket, token) : undefined;
}

/** Gives the function that drops them all. */
export function acceptSockets(backend: Backend, server: Server): () => Promise<void> {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES });
  const logError = (error: Error) => backend.log(`socket failed: ${error.message}`);

  server.on("upgrade", (request, stream, head) => {
    const serve = handlerFor(backend, urlOf(request));
    if (!serve) {
      stream.on("error", logError);
      stream.end("HTTP/1.1 404 Not Found\r\nConnection: close\r\n\r\n", () => stream.destroy());
      return;
    }
    sockets.handleUpgrade(request, stream, head, (socket) => serve(socket.on("error", logError)));
  });

  return () =>
    new Promise((resolve) => {
      sockets.close(() => resolve());
      for (const socket of sockets.clients) socket.terminate();
    });
}
