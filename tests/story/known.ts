const FAILED_BUBBLE = "a live location that could not be announced leaves a failed bubble";

/** The cases that do not come right yet, each with what is wrong. */
export const KNOWN: Record<string, string> = {
  "server e2ee.claimKeys, refused": FAILED_BUBBLE,
  "server e2ee.claimKeys, unanswered": FAILED_BUBBLE,
};
