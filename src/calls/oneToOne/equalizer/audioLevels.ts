import { useEffect } from "react";
import { Animated, Easing } from "../../../foundation/trackedToolkit";
import { setRepeating } from "../../../platform/clock";
import type { StatsEntry } from "../../../platform/conference";
import { useAnimatedValue } from "../../../uikit/motion/animate";
import type { GetStore } from "../../conference/kitStore";

export const AUDIO_LEVEL_POLL_MS = 125;
const FADE_OUT_MS = 300;
/** Speech lies within this range above the floor, and a quiet room lies below the floor. */
const FLOOR_DB = -50;
const RANGE_DB = 38;

/** Both counters grow for as long as a connection lives. The duration is in seconds. */
export interface EnergyTotal {
  energy: number;
  duration: number;
}

interface Totals {
  remote: EnergyTotal | null;
  local: EnergyTotal | null;
}

/** Each level runs from 0 to 1. */
export interface AudioLevels {
  peer: Animated.Value;
  me: Animated.Value;
}

export function energyTotals(entries: Iterable<StatsEntry>): Totals {
  const totals: Totals = { remote: null, local: null };
  for (const { type, kind, totalAudioEnergy: energy, totalSamplesDuration: duration } of entries) {
    if (kind !== "audio" || typeof energy !== "number" || typeof duration !== "number") continue;
    if (type === "media-source") totals.local = { energy, duration };
    if (type !== "inbound-rtp") continue;
    const sum = totals.remote ?? { energy: 0, duration: 0 };
    totals.remote = { energy: sum.energy + energy, duration: Math.max(sum.duration, duration) };
  }
  return totals;
}

/** Null when there are no new samples, or the counters have started again. */
export function levelBetween(previous: EnergyTotal | null, current: EnergyTotal | null): number | null {
  if (!previous || !current) return null;
  const energy = current.energy - previous.energy;
  const seconds = current.duration - previous.duration;
  if (seconds <= 0 || energy < 0) return null;
  const decibels = 10 * Math.log10(energy / seconds);
  return Math.min(1, Math.max(0, (decibels - FLOOR_DB) / RANGE_DB));
}

/** Neither a reading nor a frame causes a render. */
export function useCallAudioLevels(getStore: GetStore, enabled: boolean): AudioLevels {
  const peer = useAnimatedValue(0);
  const me = useAnimatedValue(0);
  useEffect(() => {
    if (enabled) return startMeter(getStore, { peer, me });
    for (const level of [peer, me]) glide(level, 0, FADE_OUT_MS);
  }, [getStore, enabled, peer, me]);
  return { peer, me };
}

function glide(level: Animated.Value, toValue: number | null, duration: number): void {
  if (toValue === null) return;
  Animated.timing(level, {
    toValue,
    duration,
    easing: Easing.linear,
    useNativeDriver: false,
    isInteraction: false,
  }).start();
}

function startMeter(getStore: GetStore, { peer, me }: AudioLevels): () => void {
  let previous: Totals = { remote: null, local: null };
  let isPolling = false;
  let isStopped = false;

  async function poll(): Promise<void> {
    const { conference } = getStore()?.getState()["features/base/conference"] ?? {};
    const report = await conference?.getActivePeerConnection()?.peerconnection.getStats();
    if (!report || isStopped) return;
    const current = energyTotals(report.values());
    glide(peer, levelBetween(previous.remote, current.remote), AUDIO_LEVEL_POLL_MS);
    glide(me, levelBetween(previous.local, current.local), AUDIO_LEVEL_POLL_MS);
    previous = current;
  }

  const cancel = setRepeating(() => {
    if (isPolling) return;
    isPolling = true;
    // A connection that is closing has no statistics; the next poll simply tries again.
    const done = () => {
      isPolling = false;
    };
    poll().then(done, done);
  }, AUDIO_LEVEL_POLL_MS);

  return () => {
    isStopped = true;
    cancel();
  };
}
