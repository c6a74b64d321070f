import type { WebSocket } from "ws";
import type { DeviceAddress } from "../src/wire/records";
import type { IceServer } from "../src/wire/rooms";
import type { Expiring } from "./core/time";
import type { BlobStore } from "./files/blobStore";
import type { HubConnection } from "./hub/connection";
import type { TileCutter } from "./maps/tileCutter";
import type { Guards, MapStyles } from "./settings";
import type { Account, Device, Session } from "./state/account";
import type { PhonePurpose } from "./state/phoneCheck";
import type { CodePurpose, Push, State } from "./state/state";

export interface MailedCode {
  to: string;
  purpose: CodePurpose | PhonePurpose;
  code: string;
  authHash: string;
  at: string;
}

export interface PushSocket {
  /** Sends what is due, oldest first, as far as the phone keeps up. */
  offerDue(): void;
  close(): void;
}

/** A device in the room of a call. */
export interface Occupant extends DeviceAddress {
  /** What the other members know it by. Every socket has a new one. */
  id: string;
  roomId: string;
  socket: WebSocket;
}

/** One running server. There is no state outside it, so a process may run several. */
export interface Backend {
  /** All that outlives a restart. Changing it is saving it. */
  readonly state: State;
  readonly blobs: BlobStore;
  readonly guards: Guards;
  /** One for each device at most. */
  readonly connections: Map<Device, HubConnection>;
  /** By connection token. */
  readonly hubTickets: Map<string, Expiring & { caller: Caller }>;
  /** By push token. */
  readonly pushSockets: Map<string, PushSocket>;
  /** By room id, then by user id. A room exists while somebody is in it. */
  readonly rooms: Map<string, Map<string, Occupant>>;
  readonly iceServers: IceServer[];
  readonly mapStyles: MapStyles;
  readonly tileCutter: TileCutter;
  /** Copies of what went out, oldest first; kept only for the test endpoints. */
  readonly sent?: { codes: MailedCode[]; pushes: (Push & { token: string })[] };
  /** The latest codes, oldest first, for the operator's page. They are never written to the disk. */
  readonly recentCodes: MailedCode[];
  readonly operatorKey: string;
  configVersion: number;
  now(): number;
  log(line: string): void;
}

/** A signed-in device that is asking for something. */
export interface Caller {
  backend: Backend;
  account: Account;
  device: Device;
  session: Session;
}
