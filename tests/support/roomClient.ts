import { once } from "node:events";
import { onTestFinished } from "vitest";
import { WebSocket } from "ws";
import type { CallRoom } from "../../src/wire/phone";
import type { RoomServerFrame } from "../../src/wire/rooms";

/** A member of a call's room that has none of the app's code. */
export async function enterRoom({ jitsiServerUrl, roomId, jitsiJwt }: CallRoom) {
  const socket = new WebSocket(`${jitsiServerUrl.replace("http", "ws")}/rooms/${roomId}?jwt=${jitsiJwt}`);
  const frames: RoomServerFrame[] = [];
  socket.on("message", (frame) => frames.push(JSON.parse(frame.toString())));
  const closed = once(socket, "close").then(([code]) => Number(code));
  onTestFinished(() => socket.terminate());
  await Promise.race([once(socket, "message"), closed]);
  const [joined] = frames;

  return {
    /** Undefined for one who was refused. */
    id: joined?.type === "joined" ? joined.id : undefined,
    /** Resolves with the close code. */
    closed,
    send: (frame: object | string) => socket.send(typeof frame === "string" ? frame : JSON.stringify(frame)),
    leave: () => socket.close(),
    stopReading: () => socket.pause(),
    /** All that has come so far: the pong arrives behind it. */
    async heard() {
      if (socket.readyState === socket.OPEN) socket.ping();
      await Promise.race([once(socket, "pong"), closed]);
      return frames;
    },
  };
}
