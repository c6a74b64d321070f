import { errorMessageOf } from "../../foundation/errors/errorMessage";
import { isRecord } from "../../foundation/json";

export const NO_CONNECTION = "нет соединения с сервером";

export class HubDisconnectedError extends Error {
  override readonly name = "HubDisconnectedError";
  readonly code = "HUB_DISCONNECTED";

  constructor(message = NO_CONNECTION) {
    super(message);
  }
}

// The hub client tells its failures apart only by their wording.
const SOCKET_LOST = /WebSocket closed with status code|WebSocket failed to connect|Server timeout elapsed/i;
const CALL_ON_LOST_CONNECTION = [
  /underlying connection being closed/i,
  /connection is not in the 'Connected' State/i,
  // The socket is closing, and the hub client has not heard of it yet.
  /WebSocket is not in the OPEN state/i,
  // A call that is on its way when the socket breaks or falls silent fails with that very cause.
  SOCKET_LOST,
];
const OWN_STOP =
  /stopped during negotiation|before stop\(\) was called|stopped before the hub handshake could complete/i;
const NO_NETWORK =
  /Network request failed|Network Error|Failed to fetch|NetworkError when attempting to fetch|Load failed/i;
const ANSWERED_OR_STOPPED = /(Status code|from negotiate) '\d+'|stopped during negotiation/i;

export function isHubDisconnected(error: unknown): boolean {
  if (isRecord(error) && error.name === "HubDisconnectedError") return true;
  const message = errorMessageOf(error);
  return CALL_ON_LOST_CONNECTION.some((wording) => wording.test(message));
}

/** We stopped the connection ourselves while it was starting. */
export const isExpectedHubAbort = (message: string) => OWN_STOP.test(message);

export const isHubNetworkUnavailable = (message: string) =>
  NO_NETWORK.test(message) || SOCKET_LOST.test(message);

/** Whether a failed start is a reason to try another origin: any HTTP answer shows that this one is in reach. */
export const isNetworkFailure = (error: unknown) => !ANSWERED_OR_STOPPED.test(errorMessageOf(error));
