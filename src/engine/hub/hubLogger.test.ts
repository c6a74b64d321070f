/*
 * Checks which sink a log line reaches for its level and wording, and that the line arrives with
 * its tag.
 */
import { expect, it } from "vitest";
import { LogLevel } from "../../platform/hub";
import { createHubLogger } from "./hubLogger";

// The same wording about negotiation goes to `warn` as a warning but to `expected` as an error:
// the level is judged before the text. The lower-case «failed to fetch» shows that the case of the
// letters does not matter.
it.each([
  [LogLevel.Information, "WebSocket connected to wss://zuna.test/hub/app?access_token=secret", undefined],
  [LogLevel.None, "anything", undefined],
  [LogLevel.Warning, "The connection was stopped during negotiation.", "warn"],
  [LogLevel.Error, "The connection was stopped during negotiation.", "expected"],
  [LogLevel.Error, "Failed to start the connection: TypeError: failed to fetch", "warn"],
  [
    LogLevel.Error,
    "Connection disconnected with error 'Error: WebSocket closed with status code: 1006'.",
    "warn",
  ],
  [LogLevel.Error, "Failed to start the transport 'WebSockets': Error: WebSocket failed to connect.", "warn"],
  [LogLevel.Critical, "Server returned handshake error", "error"],
])("a line of level %i, «%s», goes to %s", (level, message, sink) => {
  const heard: string[][] = [];
  const to = (name: string) => (text: string) => void heard.push([name, text]);
  createHubLogger("[hub]", { expected: to("expected"), warn: to("warn"), error: to("error") }).log(
    level,
    message,
  );
  // Comparing the whole list also catches a line that reaches two sinks, or one that should have
  // been dropped.
  expect(heard).toEqual(sink ? [[sink, `[hub] SignalR: ${message}`]] : []);
});
