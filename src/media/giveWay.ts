// A call takes the microphone, the camera and the ear. What plays in the app ends then, and what is being
// recorded ends too, but is kept for the user to send.

import { endSound } from "./sound";

const recorders = new Set<() => void>();

/** `endRecording` is called when a call begins, until the returned function takes it off. */
export function onCallBegins(endRecording: () => void): () => void {
  recorders.add(endRecording);
  return () => void recorders.delete(endRecording);
}

export function giveWayToCall(): void {
  endSound();
  for (const endRecording of recorders) endRecording();
}
