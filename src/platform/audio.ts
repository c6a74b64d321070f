/*
 * Joins a recorder and a player into one object, scripted ones under Node and the browser's
 * elsewhere. The choice is made once, on load. The player is spread last, so its member would win
 * if both had one of the same name.
 */
import { browserPlayer } from "./internal/playback/browserPlayer";
import { scriptedPlayer } from "./internal/playback/scriptedPlayer";
import type { SoundPlayer } from "./internal/playback/soundPlayer";
import { browserRecorder } from "./internal/recording/browserRecorder";
import { scriptedRecorder } from "./internal/recording/scriptedRecorder";
import type { RecorderSettings, SoundRecorder } from "./internal/recording/soundRecorder";
import { isNode } from "./internal/runtime";

export type { RecorderSettings };

/** The process has one recorder and one player. */
export const AudioRecorderPlayer: SoundRecorder & SoundPlayer = isNode
  ? { ...scriptedRecorder, ...scriptedPlayer }
  : { ...browserRecorder, ...browserPlayer };
