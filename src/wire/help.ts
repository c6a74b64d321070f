import type { Empty, Get } from "./method";

export interface ServerConfig {
  apiEndpoints: string[];
  /** Holds "{userName}". */
  profileLinkUrl: string;
}

export interface AppConfigQuery {
  lang?: string;
  country?: string;
  platform: "android" | "ios";
  appVersion: string;
  store: string;
  v?: number;
}

export interface HelpMethods {
  "help.getConfig": Get<Empty, ServerConfig>;
  /** Any field may be missing; the client lays what it can use over its own defaults. */
  "help.getAppConfig": Get<AppConfigQuery, { config: Record<string, unknown> }>;
}
