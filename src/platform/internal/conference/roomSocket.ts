import {
  ROOM_REFUSED_CODE,
  ROOMS_PATH,
  type RoomClientFrame,
  type RoomServerFrame,
} from "../../../wire/rooms";
import { now, setTimer } from "../../clock";
import { socketClass } from "../network/socket";
import type { ConferenceProps } from "./state";

const FIRST_RETRY_MS = 500;
/** Well below the time after which the server gives up a member who is out of the room. */
const LAST_RETRY_MS = 4000;
/** A line that breaks sooner is still bad. Each entry costs the others a connection, so the server takes only so many. */
const STEADY_MS = 5000;

interface RoomEvents {
  onOpen(): void;
  onFrame(frame: RoomServerFrame): void;
  /** The socket will be opened again. */
  onLost(): void;
  onRefused(): void;
}

export interface RoomSocket {
  /** Dropped while the socket is not open: a new socket starts every connection afresh. */
  send(frame: RoomClientFrame): void;
  close(): void;
}

export function roomAddress({ url, serverURL = "", room = "", jwt }: ConferenceProps["location"]): string {
  const address = url ?? `${serverURL.replace(/\/$/, "")}${ROOMS_PATH}${encodeURIComponent(room)}`;
  return `${address.replace(/^http/, "ws")}?jwt=${encodeURIComponent(jwt)}`;
}

export function keepRoomSocket(address: string, events: RoomEvents): RoomSocket {
  let socket: WebSocket | undefined;
  let retryMs = FIRST_RETRY_MS;
  let cancelRetry = () => {};

  function retry(): void {
    cancelRetry = setTimer(connect, retryMs);
    retryMs = Math.min(retryMs * 2, LAST_RETRY_MS);
    events.onLost();
  }

  function connect(): void {
    let enteredAt = Number.POSITIVE_INFINITY;
    try {
      socket = new (socketClass())(address);
    } catch {
      // The error would quote the address, and the token with it.
      retry();
      return;
    }
    socket.onopen = events.onOpen;
    socket.onmessage = ({ data }) => {
      // A server that is too busy for this user opens the socket as well, but says nothing.
      enteredAt = Math.min(enteredAt, now());
      const frame = parseFrame(data);
      if (frame) events.onFrame(frame);
    };
    socket.onclose = ({ code }) => {
      if (code === ROOM_REFUSED_CODE) return events.onRefused();
      if (now() - enteredAt >= STEADY_MS) retryMs = FIRST_RETRY_MS;
      retry();
    };
  }

  connect();
  return {
    send(frame) {
      if (socket && socket.readyState === socket.OPEN) socket.send(JSON.stringify(frame));
    },
    close() {
      cancelRetry();
      if (!socket) return;
      socket.onopen = socket.onmessage = socket.onclose = null;
      socket.close();
    },
  };
}

/** The server is trusted for the shape of its own frames. */
function parseFrame(text: unknown): RoomServerFrame | undefined {
  try {
    return JSON.parse(String(text)) ?? undefined;
  } catch (error) {
    console.warn("[conference] a frame is ignored:", error);
    return undefined;
  }
}
