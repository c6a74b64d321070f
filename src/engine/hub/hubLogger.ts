import { type ILogger, LogLevel } from "../../platform/hub";
import { isExpectedHubAbort, isHubNetworkUnavailable } from "./hubErrors";

interface HubLogSinks {
  expected(text: string): void;
  warn?(text: string): void;
  error?(text: string): void;
}

/**
 * The hub client logs a missing network and our own stop as errors; this logger keeps them out of the error
 * reports.
 */
export function createHubLogger(tag: string, sinks: HubLogSinks): ILogger {
  const { expected, warn = (text) => console.warn(text), error = (text) => console.error(text) } = sinks;
  return {
    log(level, message) {
      // Below a warning the client also logs its socket's address, which holds the access token.
      if (level < LogLevel.Warning || level >= LogLevel.None) return;
      const text = `${tag} SignalR: ${message}`;
      if (level === LogLevel.Warning) warn(text);
      else if (isExpectedHubAbort(message)) expected(text);
      else if (isHubNetworkUnavailable(message)) warn(text);
      else error(text);
    },
  };
}
