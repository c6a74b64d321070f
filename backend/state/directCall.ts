import type { DiscardReason } from "../../src/wire/phone";
import type { Expiring } from "../core/time";

/** A call between two. It expires some time after its end. */
export interface DirectCall extends Expiring {
  id: string;
  /** The request that made the call, so that its repetition is recognised. */
  randomId: string;
  video: boolean;
  callerId: string;
  callerDeviceId: string;
  calleeId: string;
  /** The device that has answered. */
  calleeDeviceId?: string;
  requestedAt: number;
  ringsUntil: number;
  /** Since when one of the two, or both, have been out of the room. While it rings, only the caller counts. */
  apartSince?: number;
  endReason?: DiscardReason["type"];
}
