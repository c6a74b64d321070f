import type { HubEvents } from "../../src/wire/hub";
import { integer, list, object, oneOf, optional, text } from "../core/checks";
import type { Refusal } from "../core/refusal";

// SignalR's JSON protocol: records, each ended by a separator, any number of them to a frame.

export const SEPARATOR = "\x1e";

export const MessageType = { invocation: 1, completion: 3, ping: 6, close: 7 } as const;

const encode = (message: object) => JSON.stringify(message) + SEPARATOR;

export const HANDSHAKE_ANSWER = encode({});
export const PING_RECORD = encode({ type: MessageType.ping });
export const CLOSE_RECORD = encode({ type: MessageType.close });

export const handshake = object({ protocol: oneOf("json"), version: integer });

export const invocation = object({
  target: text,
  arguments: list((value) => value),
  invocationId: optional(text),
});

export const eventRecord = <Name extends keyof HubEvents>(target: Name, ...args: HubEvents[Name]) =>
  encode({ type: MessageType.invocation, target, arguments: args });

export const resultRecord = (invocationId: string, result: unknown) =>
  encode({ type: MessageType.completion, invocationId, result });

/** A failure is only a text; the client finds the error body in it by its braces. */
export const failureRecord = (invocationId: string, { body }: Refusal) =>
  encode({ type: MessageType.completion, invocationId, error: `Refused: ${JSON.stringify(body)}` });
