import type { Stop } from "../../foundation/async/stop";

interface Service {
  start(): unknown;
  follows: readonly unknown[];
}

/** What `start` returns is called to stop the service, if it is a function. */
export function service(start: () => unknown, ...follows: unknown[]): Service {
  return { start, follows };
}

/**
 * Runs the services that it is given, always in the same order and with something false in the place of one that must
 * not run. A service starts anew when a value that it follows has changed. All that stops does so before anything starts.
 */
export function createServiceRunner() {
  let running: ({ follows: readonly unknown[]; stop: unknown } | undefined)[] = [];

  function run(services: readonly (Service | false | null | undefined | "")[]): void {
    const kept = services.map((wanted, place) => {
      const current = running[place];
      const isSame = wanted && current?.follows.every((value, index) => value === wanted.follows[index]);
      return isSame ? current : undefined;
    });
    for (const [place, old] of running.entries()) if (!kept[place]) end(old?.stop);
    running = services.map(
      (wanted, place) => kept[place] ?? (wanted ? { ...wanted, stop: wanted.start() } : undefined),
    );
  }

  return { run, stop: (): void => run([]) };
}

function end(stop: unknown): void {
  if (typeof stop === "function") (stop as Stop)();
}
