/**
 * Decides which call choices a chat offers; an empty list means none, and a group yields at most
 * one, so starting and joining are never offered together.
 */
export type ChatCallOption = "audio" | "video" | "groupStart" | "groupJoin";

export type CallSituation =
  | { kind: "direct"; allowed: boolean }
  | { kind: "group"; callActive: boolean; joined: boolean; closed: boolean };

export function chatCallOptions(situation: CallSituation): ChatCallOption[] {
  if (situation.kind === "direct") return situation.allowed ? ["audio", "video"] : [];
  // Tested before callActive, so a closed group offers nothing even while a call runs.
  if (situation.closed) return [];
  if (!situation.callActive) return ["groupStart"];
  return situation.joined ? [] : ["groupJoin"];
}
