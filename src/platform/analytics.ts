import { type AnalyticsCall, analyticsCalls, record } from "./internal/records";

const keep = (call: AnalyticsCall) => record(analyticsCalls, [call]);

/** There is no service to report to: the calls stay in memory and never leave the device. */
export const AppMetrica = {
  activate: ({ apiKey }: { apiKey: string; logs: false }) => keep({ method: "activate", apiKey }),
  reportEvent: (name: string, attributes?: Record<string, unknown>) =>
    keep({ method: "reportEvent", name, attributes }),
  reportError: (tag: string, message: string, error?: Error) =>
    keep({ method: "reportError", tag, message, error }),
  reportUnhandledException: (error: Error) => keep({ method: "reportUnhandledException", error }),
  setUserProfileID: (id: string | null) => keep({ method: "setUserProfileID", id }),
};
