import ringUrl from "./ring.wav?url";

/** The ids of the notifications that ring. Two calls at once are still one ring. */
const ringing = new Set<string>();
let sound: HTMLAudioElement | undefined;

export function startRing(id: string): void {
  ringing.add(id);
  if (sound) return;
  sound = Object.assign(new Audio(ringUrl), { loop: true });
  // A page that nobody has touched yet may play nothing. The notification's own sound remains.
  sound.play().catch((error: unknown) => console.warn("[notifications] the ring is not heard:", error));
}

export function stopRing(id: string): void {
  ringing.delete(id);
  if (ringing.size > 0) return;
  sound?.pause();
  sound = undefined;
}
