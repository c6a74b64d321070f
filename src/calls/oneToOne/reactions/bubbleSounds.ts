import { setTimer } from "../../../platform/clock";
import { type CallSound, loadCallSound } from "../../conference/callSounds";
import type { ReactionFlight } from "./rules";

/** At most this many bubble sounds overlap. */
const POOL_SIZE = 4;

let pool: CallSound[] | undefined;
let cursor = 0;

function playNext(): void {
  const player = pool?.[cursor];
  cursor = (cursor + 1) % POOL_SIZE;
  if (player?.isLoaded) player.sound.stop(() => player.sound.play());
}

/** A sound that is still loading is skipped, so a call loads them before its first reaction. */
export function loadReactionSounds(): void {
  try {
    pool ??= Array.from({ length: POOL_SIZE }, () =>
      loadCallSound("reaction", "[call] звук реакции не загрузился:"),
    );
  } catch (error) {
    console.warn("[call] звук реакции:", error);
  }
}

export function playReactionBubbles(flights: readonly ReactionFlight[]): void {
  if (flights.length > 0) loadReactionSounds();
  for (const { delayMs } of flights) {
    if (delayMs === 0) playNext();
    else setTimer(playNext, delayMs);
  }
}
