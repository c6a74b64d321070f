import type { GroupRosterEntry } from "../overlay/roster";

export interface GroupCallTile {
  /** "me" for the user's own tile, else the participant's id in the conference. */
  key: string;
  userId: string;
  speaking: boolean;
  micMuted: boolean;
  isMe: boolean;
}

export interface GroupCallSelf {
  userId: string;
  name: string;
  micMuted: boolean;
  speaking: boolean;
}

export type TileStatus = "speaking" | "micOff" | "listening";

/** What each of the three layouts is given. */
export interface LayoutProps {
  tiles: readonly GroupCallTile[];
  nameOf(tile: GroupCallTile): string;
  /** For the initials: the user's own caption says "You". */
  avatarNameOf(tile: GroupCallTile): string;
  /** The header and the controls cover this much of the top and the bottom. */
  contentTop: number;
  contentBottom: number;
}

/** An avatar with its halo is this much larger than the avatar. */
export const HALO_SCALE = 1.36;
export const STAGE_AVATAR_MIN = 64;
export const STAGE_AVATAR_MAX = 140;
/** The name and the status under the stage's avatar. */
const STAGE_CAPTION_HEIGHT = 64;

export function buildGroupTiles(me: GroupCallSelf, roster: readonly GroupRosterEntry[]): GroupCallTile[] {
  return orderTiles([
    { key: "me", userId: me.userId, speaking: me.speaking, micMuted: me.micMuted, isMe: true },
    ...roster.map(({ jitsiId, ...entry }) => ({ key: jitsiId, ...entry, isMe: false })),
  ]);
}

/** The user, then whoever speaks, then the rest. */
export function orderTiles(tiles: readonly GroupCallTile[]): GroupCallTile[] {
  const rank = ({ isMe, speaking }: GroupCallTile) => (isMe ? 0 : speaking ? 1 : 2);
  return tiles.toSorted((a, b) => rank(a) - rank(b));
}

export function currentSpeaker(tiles: readonly GroupCallTile[]): GroupCallTile | undefined {
  return tiles.find((tile) => tile.speaking);
}

/** In a pause the stage stays with whoever spoke last. */
export function stageFocusKey(
  tiles: readonly GroupCallTile[],
  lastKey: string | undefined,
): string | undefined {
  const focused =
    currentSpeaker(tiles) ??
    tiles.find(({ key }) => key === lastKey) ??
    tiles.find(({ isMe }) => !isMe) ??
    tiles[0];
  return focused?.key;
}

export function stageAvatarSize(height: number): number {
  const fitting = Math.floor((height - STAGE_CAPTION_HEIGHT) / HALO_SCALE);
  return Math.max(STAGE_AVATAR_MIN, Math.min(STAGE_AVATAR_MAX, fitting));
}

export function gridColumns(count: number): 1 | 2 | 3 {
  if (count <= 1) return 1;
  return count <= 4 ? 2 : 3;
}

export function tileStatus({ speaking, micMuted }: GroupCallTile): TileStatus {
  if (speaking) return "speaking";
  return micMuted ? "micOff" : "listening";
}

export const tileTestId = ({ speaking }: GroupCallTile) => (speaking ? "speaking-tile" : "tile");
