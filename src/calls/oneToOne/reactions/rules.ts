import type { RealtimeEventOf } from "../../../engine/realtime/eventBus";
import { CALL_REACTIONS, SERIES_COUNT, SINGLE_COUNT } from "../../../wire/phone";

export const SERIES_STEP_MS = 140;
export const MAX_IN_FLIGHT = 24;

export interface CallReaction {
  emoji: string;
  count: number;
  mine: boolean;
}

/** One bubble on its way up. */
export interface ReactionFlight {
  id: number;
  emoji: string;
  mine: boolean;
  delayMs: number;
  durationMs: number;
  /** How far it swings to each side, in points. */
  amplitude: number;
  /** Where in its swing it starts, in radians. */
  phase: number;
  /** The share of the screen's height that it climbs. */
  rise: number;
}

export const isCallReactionEmoji = (emoji: string) => CALL_REACTIONS.some((known) => known === emoji);
export const isCallReactionCount = (count: number) => count === SINGLE_COUNT || count === SERIES_COUNT;

/** The hub echoes a reaction to its sender, where it has flown already. */
export function acceptCallReaction(
  event: RealtimeEventOf<"callReaction">,
  here: { callId: string | null; myUserId: string; myDeviceId: string },
): boolean {
  const isEcho = event.userId === here.myUserId && event.deviceId === here.myDeviceId;
  return (
    here.callId === event.callId &&
    !isEcho &&
    isCallReactionEmoji(event.emoji) &&
    isCallReactionCount(event.count)
  );
}

export function planLaunches(
  { emoji, count, mine }: CallReaction,
  nextId: () => number,
  random: () => number,
): ReactionFlight[] {
  return Array.from({ length: count }, (_, index) => ({
    id: nextId(),
    emoji,
    mine,
    delayMs: index * SERIES_STEP_MS,
    durationMs: Math.round(2600 + random() * 700),
    amplitude: 10 + random() * 12,
    phase: random() * 6,
    rise: 0.62 + random() * 0.1,
  }));
}

/** The oldest make room, even in mid-air. */
export function admitFlights(
  current: readonly ReactionFlight[],
  added: readonly ReactionFlight[],
  max = MAX_IN_FLIGHT,
): ReactionFlight[] {
  return [...current, ...added].slice(-max);
}

/** A bubble pops up, swings from side to side as it climbs, and fades over the last third of its way. */
export function flightKeyframes(flight: ReactionFlight, height: number, reduceMotion: boolean) {
  const progress = Array.from({ length: 11 }, (_, step) => step / 10);
  return {
    progress,
    translateX: progress.map((p) => (reduceMotion ? 0 : Math.sin(5 * p + flight.phase) * flight.amplitude)),
    translateY: progress.map((p) => (reduceMotion ? 0 : -flight.rise * height * p)),
    scale: progress.map((p) => (p < 0.12 ? 0.4 + 5 * p : 1 - 0.25 * p)),
    opacity: progress.map((p) => Math.min(p / 0.1, 1, (1 - p) / 0.3)),
  };
}
