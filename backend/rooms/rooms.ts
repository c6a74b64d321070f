// This folder is the meeting place of a call's members: it tells each who else is there and passes their
// signals on. It knows nothing of calls; whoever owns a call gives the rules of its room.

import { ROOM_REFUSED_CODE, type RoomServerFrame } from "../../src/wire/rooms";
import type { Backend, Occupant } from "../backend";

/** Far more than a call's signals need. Somebody who does not read them would otherwise fill the server's memory. */
const MAX_UNREAD_BYTES = 4 * 1024 * 1024;

export const occupantsOf = ({ rooms }: Backend, roomId: string) => [...(rooms.get(roomId)?.values() ?? [])];

export const isInRoom = ({ rooms }: Backend, roomId: string, userId: string) =>
  rooms.get(roomId)?.has(userId) ?? false;

export const isInAnyRoom = ({ rooms }: Backend, userId: string) =>
  [...rooms.values()].some((room) => room.has(userId));

export function send({ socket }: Occupant, frame: RoomServerFrame): void {
  socket.send(JSON.stringify(frame));
  if (socket.bufferedAmount > MAX_UNREAD_BYTES) socket.terminate();
}

/** A user is in a room once: the newcomer replaces their other device, or their socket that has silently died. */
export function enter(backend: Backend, newcomer: Occupant): void {
  const { roomId, userId } = newcomer;
  putOut(backend, roomId, userId);
  const others = occupantsOf(backend, roomId);
  backend.rooms.set(roomId, (backend.rooms.get(roomId) ?? new Map()).set(userId, newcomer));

  const memberOf = (occupant: Occupant) => ({ id: occupant.id, name: occupant.userId });
  send(newcomer, {
    type: "joined",
    id: newcomer.id,
    peers: others.map(memberOf),
    iceServers: backend.iceServers,
  });
  for (const other of others) send(other, { type: "peerJoined", peer: memberOf(newcomer) });
}

export const isPresent = ({ rooms }: Backend, occupant: Occupant) =>
  rooms.get(occupant.roomId)?.get(occupant.userId) === occupant;

export function leave(backend: Backend, occupant: Occupant): void {
  const room = backend.rooms.get(occupant.roomId);
  if (!room || !isPresent(backend, occupant)) return;
  room.delete(occupant.userId);
  if (room.size === 0) backend.rooms.delete(occupant.roomId);
  for (const other of room.values()) send(other, { type: "peerLeft", id: occupant.id });
}

/** The others drop their connections to the user at once. Whether the user may come back is up to the rules. */
export function putOut(backend: Backend, roomId: string, userId: string): void {
  const occupant = backend.rooms.get(roomId)?.get(userId);
  if (!occupant) return;
  leave(backend, occupant);
  occupant.socket.close(ROOM_REFUSED_CODE);
}

export function putOutDevice(backend: Backend, userId: string, deviceId: string): void {
  for (const [roomId, room] of backend.rooms) {
    if (room.get(userId)?.deviceId === deviceId) putOut(backend, roomId, userId);
  }
}

export function closeRoom(backend: Backend, roomId: string): void {
  const occupants = occupantsOf(backend, roomId);
  backend.rooms.delete(roomId);
  for (const occupant of occupants) {
    send(occupant, { type: "ended" });
    occupant.socket.close(ROOM_REFUSED_CODE);
  }
}
