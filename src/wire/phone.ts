import type { IsoTime } from "./records";

interface CallRoom {
  roomId: string;
  jitsiJwt: string;
  jitsiServerUrl: string;
}

export type PhoneCall =
  | { type: "phoneCallRequested"; id: string; adminId: string; video: boolean; date: IsoTime }
  | ({ type: "phoneCallWaiting"; id: string; participantId: string; video: boolean } & CallRoom)
  | { type: "phoneCallAccepted"; id: string }
  | ({ type: "phoneCall"; id: string; adminId: string; video: boolean } & CallRoom)
  | { type: "phoneCallDiscarded"; id: string; reason: { type: "hangup" | "missed" | "busy" } };
