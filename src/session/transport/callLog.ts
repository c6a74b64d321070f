import { diagLog } from "../../foundation/diagnostics/diagLog";
import { now } from "../../platform/clock";
import { summarizeParams } from "./requestSummary";

export interface LoggedRequest {
  method?: string;
  url?: string;
  params?: unknown;
  data?: unknown;
  diagStart?: number;
  diagParams?: string;
  /**
   * The result of a re-send also passes through the interceptors of the first attempt; this flag keeps it
   * from being logged twice.
   */
  diagLogged?: boolean;
}

/** A re-sent request arrives with the marks of its last attempt, so all three are set anew. */
export function stampRequest<Request extends LoggedRequest>(request: Request): Request {
  return Object.assign(request, {
    diagStart: now(),
    diagParams: summarizeParams(request),
    diagLogged: false,
  });
}

export function logApiCall(request: LoggedRequest, status: number | undefined, detail?: string): void {
  if (request.diagLogged) return;
  request.diagLogged = true;
  const { method = "?", url = "?", diagParams, diagStart } = request;
  const durationMs = diagStart === undefined ? -1 : now() - diagStart;
  const words = [method.toUpperCase(), url, diagParams, "→", status || "ERR", `${durationMs}ms`, detail];
  diagLog("api", words.filter(Boolean).join(" "));
}
