import { isNode } from "./runtime";

/** The name comes from the address bar and ends up in paths, so all but plain characters are spelled out. */
export function toProfileName(wanted: string | null | undefined): string {
  if (!wanted) return "main";
  return wanted.replace(/[^\w-]/g, (unit) => `~${unit.charCodeAt(0).toString(16).padStart(4, "0")}`);
}

/** Names the phone, and is the prefix of all that it stores: several users can share one browser. */
export const profile = toProfileName(
  isNode ? process.env.PLATFORM_PROFILE : new URLSearchParams(location.search).get("profile"),
);
