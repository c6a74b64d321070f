/*
 * Fills in the loudness of the own microphone where a connection's statistics lack it. A wrapped
 * source asks the connection first and measures the followed track only if the report has no
 * energy total, so the meter starts at the first such report. The sources made from one instance
 * share that meter, and a change of track ends it.
 */
import { setRepeating } from "../../clock";
import { createLevelMeter } from "../recording/levelMeter";
import type { StatsEntry, StatsSource } from "./state";

const SAMPLE_MS = 100;

/**
 * The statistics of a connection tell how loud the own microphone is. Firefox leaves that out, and then the microphone
 * itself is measured.
 */
export class OwnVoice {
  private track: MediaStreamTrack | undefined;
  private meter: ReturnType<typeof startMeter> | undefined;

  follow(track: MediaStreamTrack | undefined): void {
    if (track === this.track) return;
    this.track = track;
    this.meter?.stop();
    this.meter = undefined;
  }

  completing(connection: StatsSource): StatsSource {
    return {
      getStats: async () => {
        const report = await connection.getStats();
        const isTold = [...report.values()].some((entry) => isOwnVoice(entry) && "totalAudioEnergy" in entry);
        if (isTold || !this.track) return report;
        this.meter ??= startMeter(this.track);
        return new Map([...report, ["own-voice", this.meter.read()]]);
      },
    };
  }
}

const isOwnVoice = ({ type, kind }: StatsEntry) => type === "media-source" && kind === "audio";

function startMeter(track: MediaStreamTrack) {
  const meter = createLevelMeter(new MediaStream([track]));
  let energy = 0;
  let seconds = 0;
  const stopSampling = setRepeating(() => {
    // Energy is power times seconds. At a steady power of 0.5 each sample adds 0.05, so after one
    // second the totals are 0.5 and 1, and their quotient is the mean power again.
    energy += (meter.readPower() * SAMPLE_MS) / 1000;
    seconds += SAMPLE_MS / 1000;
  }, SAMPLE_MS);
  return {
    read: (): StatsEntry => ({
      type: "media-source",
      kind: "audio",
      totalAudioEnergy: energy,
      totalSamplesDuration: seconds,
    }),
    stop() {
      stopSampling();
      meter.close().catch((error) => console.warn("[conference] the meter stays open:", error));
    },
  };
}
