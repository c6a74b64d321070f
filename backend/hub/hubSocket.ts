import type { WebSocket } from "ws";
import { MAX_HUB_MESSAGE_BYTES } from "../../src/wire/constants";
import type { Caller } from "../backend";
import { connectionsOf, notePresenceChange } from "../contacts/presence";
import { parseJson, record } from "../core/checks";
import { asRefusal, refuse } from "../core/refusal";
import { SECOND_MS } from "../core/time";
import { backlogOf } from "../messaging/queue";
import { callerOf, requireLiveSession } from "../sessions/authenticate";
import { addressOf, isAdmitted } from "../sessions/devices";
import { HubConnection } from "./connection";
import { invokeHubMethod, isHubMethod } from "./methods";
import {
  failureRecord,
  HANDSHAKE_ANSWER,
  handshake,
  invocation,
  MessageType,
  PING_RECORD,
  resultRecord,
  SEPARATOR,
} from "./protocol";

/** A client gives up after 30 s of silence. */
const KEEP_ALIVE_MS = 15 * SECOND_MS;
/** Clients ping too, but a browser lets the timers of a hidden tab fire only once a minute. */
const SILENCE_LIMIT_MS = 150 * SECOND_MS;
/**
 * Records, lists and objects, which take their time to read however short they are, while everybody else waits. A client has
 * far less to say in one turn.
 */
const MAX_PARTS_PER_FRAME = 75_000;
const PART = new RegExp(`[${SEPARATOR}[{]`);
/** Nobody else is served meanwhile. All that a phone has to say after weeks takes far less. */
const MAX_FRAME_MS = 2 * SECOND_MS;

function attach({ backend, account, device }: Caller, connection: HubConnection): void {
  const wasOnline = connectionsOf(backend, account).length > 0;
  // With two connections the device would get everything twice.
  backend.connections.get(device)?.close();
  backend.connections.set(device, connection);

  if (isAdmitted(device))
    for (const envelope of backlogOf(device)) connection.emit("receiveMessage", envelope);
  connection.emit("drainComplete");
  if (!wasOnline) notePresenceChange(backend, account);
}

function detach({ backend, account, device }: Caller, connection: HubConnection): void {
  if (backend.connections.get(device) !== connection) return;
  backend.connections.delete(device);
  if (connectionsOf(backend, account).length === 0) notePresenceChange(backend, account);
}

function liveCaller({ backend, device }: Caller, sessionId: string | undefined): Caller {
  const caller = callerOf(backend, addressOf(device), sessionId);
  requireLiveSession(caller, 403);
  return caller;
}

function answerInvocation(opener: Caller, connection: HubConnection, message: unknown, bytes: number): void {
  const { target, arguments: args, invocationId } = invocation(message);
  try {
    if (!isHubMethod(target)) refuse("NOT_FOUND");
    if (bytes > MAX_HUB_MESSAGE_BYTES) refuse("CHAT_PAYLOAD_TOO_LARGE");
    // The connection belongs to the device, not to the session that opened it: a newer sign-in takes it over.
    const caller = liveCaller(opener, opener.device.session?.id);
    const result = invokeHubMethod({ ...caller, connection }, target, args);
    if (invocationId !== undefined) connection.write(resultRecord(invocationId, result));
  } catch (error) {
    const refusal = asRefusal(error, opener.backend.log);
    if (invocationId !== undefined) connection.write(failureRecord(invocationId, refusal));
  }
}

export function serveHubSocket(opener: Caller, socket: WebSocket): void {
  const { backend } = opener;
  const connection = new HubConnection(socket);
  const silence = setTimeout(() => connection.cut(), SILENCE_LIMIT_MS);
  let keepAlive: NodeJS.Timeout | undefined;

  function greet(message: unknown) {
    handshake(message);
    // The session may have ended before the handshake, when that could not close this socket yet; so it is
    // checked again here.
    const caller = liveCaller(opener, opener.session.id);
    // In a frame of its own: the client reads what shares the handshake's frame before it counts as connected.
    socket.send(HANDSHAKE_ANSWER);
    keepAlive = setInterval(() => connection.write(PING_RECORD), KEEP_ALIVE_MS);
    attach(caller, connection);
    connection.limitUnread();
  }

  function receive(source: string) {
    const message = record(parseJson(source));
    if (!keepAlive) greet(message);
    else if (message.type === MessageType.close) socket.close();
    else if (message.type === MessageType.invocation) {
      answerInvocation(opener, connection, message, Buffer.byteLength(source));
    }
  }

  socket.on("message", (frame) => {
    silence.refresh();
    try {
      const records = frame.toString();
      if (records.split(PART, MAX_PARTS_PER_FRAME + 1).length > MAX_PARTS_PER_FRAME) refuse("FLOOD_WAIT");
      const startedAt = performance.now();
      for (const source of records.split(SEPARATOR)) {
        if (source === "") continue;
        // What an older connection still says could overtake what its successor has said.
        if (socket.readyState !== socket.OPEN) return;
        if (performance.now() - startedAt > MAX_FRAME_MS) refuse("FLOOD_WAIT");
        receive(source);
      }
    } catch (error) {
      backend.log(`hub connection dropped: ${asRefusal(error, backend.log).message}`);
      connection.cut();
    }
  });
  socket.on("close", () => {
    clearTimeout(silence);
    clearInterval(keepAlive);
    detach(opener, connection);
  });
}
