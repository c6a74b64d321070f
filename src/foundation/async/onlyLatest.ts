/**
 * For work of which only the latest run counts. Each run begins by calling the result, and gets a function that tells
 * whether it still is the latest. A call for its own sake makes all earlier runs void.
 */
export function onlyLatest(): () => () => boolean {
  let latest = 0;
  return () => {
    const own = ++latest;
    return () => own === latest;
  };
}
