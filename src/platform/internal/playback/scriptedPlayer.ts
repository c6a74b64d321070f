/*
 * Plays sounds in name only, by keeping what a player would be doing in `scriptedSpeaker`. The
 * position moves only by seeking, and no report is sent from here: whoever drives the playback
 * emits through `scriptedPlayReports`.
 */
import { stat } from "../../files";
import { createListeners } from "../listeners";
import type { PlayReport, SoundPlayer } from "./soundPlayer";

export interface ScriptedPlayback {
  path: string;
  paused: boolean;
  rate: number;
  positionMs: number;
}

export const scriptedSpeaker: { playing?: ScriptedPlayback } = {};
export const scriptedPlayReports = createListeners<PlayReport>();

async function change(fields: Partial<ScriptedPlayback>): Promise<void> {
  // Makes a new object for each change, so one that was read earlier keeps its values. With
  // nothing playing, the change is dropped.
  if (scriptedSpeaker.playing) scriptedSpeaker.playing = { ...scriptedSpeaker.playing, ...fields };
}

/** Node has no codecs: any file that exists plays until the test lets it finish. */
export const scriptedPlayer: SoundPlayer = {
  async startPlayer(path) {
    scriptedSpeaker.playing = { path, paused: false, rate: 1, positionMs: 0 };
    await stat(path);
  },
  pausePlayer: () => change({ paused: true }),
  resumePlayer: () => change({ paused: false, rate: 1 }),
  async stopPlayer() {
    scriptedSpeaker.playing = undefined;
  },
  seekToPlayer: (positionMs) => change({ positionMs }),
  setPlaybackSpeed: (rate) => change({ rate }),
  addPlayListener: (listener) => scriptedPlayReports.add(listener).remove,
};
