import { bestEffort } from "../../foundation/async/bestEffort";

const running = new Set<Promise<unknown>>();

/** Lets work run on by itself, as `bestEffort` does, and keeps it in sight of `whenCallWorkDone`. */
export function startCallWork(work: Promise<unknown>, warning = "[call] фоновый шаг не удался:"): void {
  running.add(work);
  bestEffort(
    work.finally(() => running.delete(work)),
    warning,
  );
}

/**
 * A background run is over when its push is handled, and whatever has not finished by then may never finish.
 * So a push waits here for the notifications and history writes that it set off. Never rejects.
 */
export async function whenCallWorkDone(): Promise<void> {
  while (running.size > 0) await Promise.allSettled(running);
}
