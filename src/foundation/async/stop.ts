/** Whatever is started hands back one of these, which ends it. */
export type Stop = () => void;

/** One function that calls all the given ones, in their order. */
export function stopAll(stops: readonly Stop[]): Stop {
  return () => {
    for (const stop of stops) stop();
  };
}
