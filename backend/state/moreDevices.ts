import type { LinkApplication } from "../../src/wire/linking";
import type { SignInEntry } from "../../src/wire/primarySwitch";
import type { DeviceAddress } from "../../src/wire/records";
import type { TransferEnvelope } from "../../src/wire/transfer";
import type { Expiring } from "../core/time";

/** A history on its way to one device. */
export interface Parcel {
  /** An address was given out for this blob, which has not been announced yet. */
  uploadName?: string;
  /** It is missing while the sender has not spoken, and null when no history will come. */
  content?: { blobName: string; envelope: TransferEnvelope } | null;
}

/** A tablet's wish to join an account. Each step that it gets further gives it a new time to live. */
export interface Link extends LinkApplication, Expiring {
  id: string;
  tokenDigest: string;
  secretDigest: string;
  code: string;
  /** The primary phone of this user has accepted it. */
  userId?: string;
  linkedAt?: number;
  parcel: Parcel;
}

/** A phone's wish to become the primary one. It is kept once granted, for the history that came with it. */
export interface SwitchRequest {
  id: string;
  createdAt: number;
  autoCompleteAt: number;
  transferKey?: string;
  /** The old phone is handing its history over, so messages are kept for this one too. */
  isExpected?: true;
  /** Until then the history is on its way, and the switch has to wait for it. */
  handedOverUntil?: number;
  isGranted?: true;
  parcel: Parcel;
}

/** A request that came to nothing. The owner may still deny it, after a thief's phone has withdrawn it. */
export interface EndedSwitch extends DeviceAddress, Expiring {
  entry: SignInEntry;
  signedInAt: number;
  isDenied?: true;
}

/** A browser that waits to be let into the admin console. */
export interface ConsoleLogin extends Expiring {
  id: string;
  token: string;
  code: string;
  userAgent?: string;
  ip?: string;
  approvedBy?: string;
}
