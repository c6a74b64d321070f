/*
 * Reduces the conference kit's state to a plain list of the people in the room. Remote
 * participants are joined with their audio tracks into rows, and the rows become entries keyed by
 * user id. The remaining functions serve whoever holds such a list: one compares two of them, one
 * takes the user out, and one reads from the same state whether the user is speaking.
 */
import type { ConferenceState } from "../../../platform/conference";

export interface GroupRosterEntry {
  jitsiId: string;
  userId: string;
  speaking: boolean;
  micMuted: boolean;
}

export interface ParticipantRow {
  jitsiId: string;
  name?: string;
  identityUserId: string | null;
  audioMuted: boolean;
}

/** The server names every member of a room by their user id. */
export function userIdOfParticipant(
  identityUserId: string | null,
  name: string | undefined,
): string | undefined {
  // An empty string counts as absent here, which `??` would let through.
  return identityUserId || name || undefined;
}

/** A participant without a user id is neither shown nor counted. */
export function buildRoster(
  rows: readonly ParticipantRow[],
  dominantSpeakerId: string | undefined,
): GroupRosterEntry[] {
  return rows.flatMap(({ jitsiId, name, identityUserId, audioMuted }) => {
    const userId = userIdOfParticipant(identityUserId, name);
    return userId ? [{ jitsiId, userId, speaking: jitsiId === dominantSpeakerId, micMuted: audioMuted }] : [];
  });
}

/**
 * The user id comes from the name here, since identityUserId is null. Somebody without an audio
 * track counts as muted.
 */
export function groupRoster(kitState: ConferenceState): GroupRosterEntry[] {
  const participants = kitState["features/base/participants"];
  const voices = kitState["features/base/tracks"]?.filter(({ mediaType }) => mediaType === "audio") ?? [];
  const rows = [...(participants?.remote.values() ?? [])].map(({ id, name }) => ({
    jitsiId: id,
    name,
    identityUserId: null,
    audioMuted: voices.find(({ participantId }) => participantId === id)?.muted ?? true,
  }));
  return buildRoster(rows, participants?.dominantSpeaker);
}

export function localSpeaking(kitState: ConferenceState): boolean {
  const { local, dominantSpeaker } = kitState["features/base/participants"] ?? {};
  // Without the check of the id, a missing local participant and a missing speaker would be equal,
  // both undefined.
  return Boolean(local?.id) && local?.id === dominantSpeaker;
}

const COMPARED = ["jitsiId", "userId", "speaking", "micMuted"] as const;

export function sameRoster(a: readonly GroupRosterEntry[], b: readonly GroupRosterEntry[]): boolean {
  // Order matters: the same people in another order make a different roster.
  return (
    a.length === b.length &&
    a.every((entry, index) => COMPARED.every((key) => entry[key] === b[index]?.[key]))
  );
}

/** The user's other device may be in the room too. */
export function withoutMe(roster: GroupRosterEntry[], myUserId: string): GroupRosterEntry[] {
  return myUserId ? roster.filter(({ userId }) => userId !== myUserId) : roster;
}
