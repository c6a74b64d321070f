import { randomUUID } from "node:crypto";
import type { WebSocket } from "ws";
import type { DeviceAddress } from "../../src/wire/records";
import { MAX_ROOM_FRAME_BYTES, ROOM_BUSY_CODE, ROOM_REFUSED_CODE, ROOMS_PATH } from "../../src/wire/rooms";
import type { Backend, Occupant } from "../backend";
import { isRecord } from "../core/checks";
import { hasTryLeft } from "../core/flood";
import { SECOND_MS } from "../core/time";
import { findDevice, isAdmitted } from "../sessions/devices";
import { enter, isPresent, leave, occupantsOf, send } from "./rooms";
import { type RoomPass, readRoomToken } from "./roomToken";

/** A network that is gone closes no socket. Whoever has not answered one ping by the next is out. */
const PING_EVERY_MS = 10 * SECOND_MS;

/** What the owner of a running call says about its room. */
export interface RoomRules {
  admits(pass: RoomPass): boolean;
  /** Ends the call for everybody, if this user may. */
  askToEnd(userId: string): void;
  /** This device has come or gone. */
  onAttendance(device: DeviceAddress): void;
}

/** Gives nothing for a room whose call does not run. */
export type FindRoomRules = (backend: Backend, roomId: string) => RoomRules | undefined;

/** A browser cannot read why an upgrade failed, so a refusal is a close code on an opened socket. */
export function serveRoomSocket(
  backend: Backend,
  socket: WebSocket,
  url: URL,
  findRules: FindRoomRules,
): void {
  const pass = readRoomToken(backend, url.searchParams.get("jwt") ?? "");
  const isForThisRoom = pass && url.pathname === ROOMS_PATH + pass.roomId;
  if (!isForThisRoom || !hasSession(backend, pass) || !findRules(backend, pass.roomId)?.admits(pass)) {
    socket.close(ROOM_REFUSED_CODE);
    return;
  }

  const { roomId, userId, deviceId } = pass;
  if (!hasTryLeft(backend, "roomEntry", `${roomId}:${userId}`)) {
    socket.close(ROOM_BUSY_CODE);
    return;
  }
  const occupant: Occupant = { id: randomUUID(), roomId, userId, deviceId, socket };
  const rules = () => findRules(backend, roomId);

  socket.on("message", (bytes: Buffer) => {
    const frame = isPresent(backend, occupant) ? readFrame(bytes) : undefined;
    if (frame?.type === "end") rules()?.askToEnd(userId);
    if (frame?.type !== "signal") return;
    const receiver = occupantsOf(backend, roomId).find(({ id }) => id === frame.to);
    if (receiver) relay(occupant, receiver, frame.data);
  });
  socket.on("close", () => {
    leave(backend, occupant);
    rules()?.onAttendance(occupant);
  });
  dropWhenSilent(socket);
  enter(backend, occupant);
  rules()?.onAttendance(occupant);
}

function hasSession(backend: Backend, pass: RoomPass): boolean {
  const device = findDevice(backend, pass);
  return device !== undefined && isAdmitted(device) && device.session?.id === pass.sessionId;
}

/** A frame that is too large or no JSON is dropped, and its sender stays. */
function readFrame(bytes: Buffer): Record<string, unknown> | undefined {
  if (bytes.length > MAX_ROOM_FRAME_BYTES) return undefined;
  try {
    const frame: unknown = JSON.parse(bytes.toString());
    return isRecord(frame) ? frame : undefined;
  } catch {
    return undefined;
  }
}

/** JSON can be nested more deeply than it can be written again, which must not end the server. */
function relay(sender: Occupant, receiver: Occupant, data: unknown): void {
  try {
    send(receiver, { type: "signal", from: sender.id, data });
  } catch {
    sender.socket.terminate();
  }
}

function dropWhenSilent(socket: WebSocket): void {
  let hasAnswered = true;
  const timer = setInterval(() => {
    if (!hasAnswered) return socket.terminate();
    hasAnswered = false;
    socket.ping();
  }, PING_EVERY_MS);
  socket.on("pong", () => {
    hasAnswered = true;
  });
  socket.on("close", () => clearInterval(timer));
}
