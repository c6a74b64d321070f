import { type Server, STATUS_CODES } from "node:http";
import { type WebSocket, WebSocketServer } from "ws";
import { APP_HUB_PATH, MAX_HUB_MESSAGE_BYTES, PUSH_PATH } from "../../src/wire/constants";
import { MAX_ROOM_FRAME_BYTES, ROOMS_PATH } from "../../src/wire/rooms";
import type { Backend } from "../backend";
import { findRoomRules } from "../calls/roomRules";
import { serveHubSocket } from "../hub/hubSocket";
import { redeemTicket } from "../hub/negotiate";
import { servePushSocket } from "../push/pushSocket";
import { serveRoomSocket } from "../rooms/roomSocket";
import type { BackendOptions } from "../settings";
import { refusalStatus, urlOf } from "./origins";

/** Half a frame is kept in memory, and anybody can open a socket to all but the hub. */
const MAX_FRAME_BYTES = [
  // Several times the limit for one message: a client puts all that it sends in one turn into one frame.
  { path: APP_HUB_PATH, maxPayload: 6 * MAX_HUB_MESSAGE_BYTES },
  // A frame that is only somewhat too large is dropped, and its sender stays.
  { path: ROOMS_PATH, maxPayload: 2 * MAX_ROOM_FRAME_BYTES },
  // A phone only tells what has arrived.
  { path: PUSH_PATH, maxPayload: 1024 },
];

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
  const acceptors = MAX_FRAME_BYTES.map(({ path, maxPayload }) => ({
    path,
    // Between two frames of one client, others get their turn.
    sockets: new WebSocketServer({ noServer: true, maxPayload, allowSynchronousEvents: false }),
  }));
  const logError = (error: Error) => backend.log(`socket failed: ${error.message}`);

  server.on("upgrade", (request, stream, head) => {
    const url = urlOf(options, request);
    const refusal = url ? refusalStatus(options, url, request.headers.origin) : 400;
    const serve = !refusal && handlerFor(backend, url);
    const acceptor = acceptors.find(({ path }) => url?.pathname.startsWith(path));
    if (!serve || !acceptor) {
      stream.on("error", logError);
      const status = refusal ?? 404;
      const answer = `HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\nConnection: close\r\n\r\n`;
      stream.end(answer, () => stream.destroy());
      return;
    }
    acceptor.sockets.handleUpgrade(request, stream, head, (socket) => serve(socket.on("error", logError)));
  });

  return async () => {
    await Promise.all(acceptors.map(({ sockets }) => closeAll(sockets)));
  };
}
