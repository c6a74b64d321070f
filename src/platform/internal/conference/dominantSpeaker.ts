import { setRepeating } from "../../clock";
import type { StatsSource } from "./state";

const WINDOW_MS = 1000;
/** The energy of one second at −50 dB. A quiet room stays below it. */
const SILENCE_ENERGY = 1e-5;

/** Where to read how loud one member is: "inbound-rtp" for another member, "media-source" for oneself. */
export interface Voice {
  id: string;
  connection: StatsSource;
  statsType: "inbound-rtp" | "media-source";
}

/** Reports each second who was the loudest in it, or undefined when all were silent. */
export function watchDominantSpeaker(
  voices: () => Voice[],
  report: (id: string | undefined) => void,
): () => void {
  let totals = new Map<string, number>();
  let isStopped = false;

  async function measure(): Promise<void> {
    const before = totals;
    const readings = await Promise.all(
      voices().map(async (voice) => [voice.id, await energyOf(voice)] as const),
    );
    totals = new Map(readings);
    const [loudest] = readings
      .map(([id, total]) => ({ id, energy: total - (before.get(id) ?? 0) }))
      .filter(({ energy }) => energy > SILENCE_ENERGY)
      .sort((a, b) => b.energy - a.energy);
    if (!isStopped) report(loudest?.id);
  }

  const cancel = setRepeating(() => {
    measure().catch((error) => console.warn("[conference] no statistics:", error));
  }, WINDOW_MS);
  return () => {
    isStopped = true;
    cancel();
  };
}

async function energyOf({ connection, statsType }: Voice): Promise<number> {
  let energy = 0;
  for (const entry of (await connection.getStats()).values()) {
    if (entry.type === statsType && entry.kind === "audio") energy += entry.totalAudioEnergy ?? 0;
  }
  return energy;
}
