/*
 * Puts wrappers around the console and the global error handler. Console calls are printed first
 * and then logged; an uncaught error is logged, flushed and reported before the earlier handler
 * gets it.
 */
import { getGlobalHandler, setGlobalHandler } from "../../platform/globalErrors";
import { trackError, trackFatal } from "./analytics";
import type { LineBuffer } from "./lineBuffer";
import { CLIENT_SOURCE, logLine } from "./logLine";
import { setUncapturedWarn } from "./uncapturedWarning";

/** Copies console warnings, console errors and uncaught errors into the log. Returns what undoes it. */
export function installCapture(log: LineBuffer): () => void {
  const { warn, error } = console;
  const handleUncaught = getGlobalHandler();

  // Handed over before `console.warn` is replaced, so that the log can warn about its own failures
  // without feeding itself.
  setUncapturedWarn(warn);
  console.warn = (...values: unknown[]) => {
    warn(...values);
    log.add(logLine("W", CLIENT_SOURCE, values));
  };
  console.error = (...values: unknown[]) => {
    error(...values);
    const line = logLine("E", CLIENT_SOURCE, values);
    log.add(line);
    // The line carries a time stamp, but the throttle masks digits, so repeats still count as one
    // kind.
    trackError("console_error", line);
  };
  setGlobalHandler((thrown, isFatal) => {
    log.add(logLine(isFatal ? "FATAL" : "ERROR", CLIENT_SOURCE, [thrown]));
    // The process may not outlive the next handler.
    log.flush();
    trackFatal(thrown, isFatal);
    handleUncaught(thrown, isFatal);
  });

  return () => {
    Object.assign(console, { warn, error });
    setGlobalHandler(handleUncaught);
    setUncapturedWarn(undefined);
  };
}
