import type { GroupCallInviteState } from "../../src/wire/phone";

export interface Participant {
  /** A user takes part on one device at a time. */
  deviceId: string;
  seenAt: number;
  /** Set while the device is out of the call's room, if it has been in there. */
  leftRoomAt?: number;
}

export interface Invite {
  state: GroupCallInviteState;
  ringsUntil: number;
}

export interface GroupCall {
  id: string;
  conversationId: string;
  creatorId: string;
  /** The request that made the call, so that its repetition is recognised. */
  randomId: string;
  startedAt: number;
  endedAt?: number;
  /** By user id, in the order in which they joined. */
  participants: Map<string, Participant>;
  everJoined: Set<string>;
  /** By user id. An invite is dropped when its user joins. */
  invites: Map<string, Invite>;
  ringUsed: number;
  ringMax: number;
}
