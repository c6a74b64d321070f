// The signalling of a call room, over a WebSocket at "/rooms/<room>?jwt=<token>".
// The members connect to each other directly; the server only passes their signals on.

export const ROOMS_PATH = "/rooms/";

/** The server drops a larger frame. */
export const MAX_ROOM_FRAME_BYTES = 64 * 1024;

/** The close code of a socket that is not admitted, or not any longer. To open it again is useless. */
export const ROOM_REFUSED_CODE = 4403;

/** The close code of a socket whose user has entered too often. Later it will be admitted. */
export const ROOM_BUSY_CODE = 1013;

export interface RoomMember {
  /** Every socket has a new one. */
  id: string;
  /** The user id that the member's token names. */
  name: string;
}

export interface IceServer {
  urls: string | string[];
  username?: string;
  credential?: string;
}

/** The server does not look into `data`, so its receiver has to check it. */
export type RoomServerFrame =
  | { type: "joined"; id: string; peers: RoomMember[]; iceServers: IceServer[] }
  | { type: "peerJoined"; peer: RoomMember }
  | { type: "peerLeft"; id: string }
  | { type: "signal"; from: string; data: unknown }
  | { type: "ended" };

export type RoomClientFrame = { type: "signal"; to: string; data: unknown } | { type: "end" };
