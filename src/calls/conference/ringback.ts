/*
 * Decides when a caller hears the ringback, and plays it in a loop. The wish and the player are
 * shared by the whole module, so one sound serves every view. Loading starts at the first wish and
 * playback follows once it is done.
 */
import { useEffect } from "react";
import type { Sound } from "../../platform/sounds";
import { type CallSound, loadCallSound } from "./callSounds";

const ENDLESS = -1;

let isWanted = false;
let player: CallSound | undefined;

export function wantDirectRingback(call: { caller: boolean; peerSeen: boolean; ending: boolean }): boolean {
  return call.caller && !call.peerSeen && !call.ending;
}

export function wantGroupRingback(call: {
  rang: boolean;
  othersSeen: boolean;
  ringExpired: boolean;
  ending: boolean;
}): boolean {
  return call.rang && !call.othersSeen && !call.ringExpired && !call.ending;
}

/**
 * Also runs when loading ends, by which time the ringback may no longer be wanted.
 */
function playIfWanted(sound: Sound): void {
  if (!isWanted) return;
  sound.setNumberOfLoops(ENDLESS);
  sound.play((ok) => ok || console.warn("[call] гудок не проигрался"));
}

export function setCallRingback(on: boolean): void {
  // A repeated wish changes nothing, so a sound that is already playing isn't started again.
  if (on === isWanted) return;
  isWanted = on;
  try {
    if (!on) player?.sound.stop();
    else if (player?.isLoaded) playIfWanted(player.sound);
    else player ??= loadCallSound("ringback", "[call] гудок не загрузился:", playIfWanted);
  } catch (error) {
    console.warn("[call] гудок:", error);
  }
}

/** No ringback outlives the view that asked for it. */
export function useRingback(on: boolean): void {
  useEffect(() => {
    setCallRingback(on);
    return () => setCallRingback(false);
  }, [on]);
}
