import { useState } from "react";
import { now } from "../../platform/clock";

/** When `talking` was first true. It stays so when the other side drops out for a while. */
export function useTalkStart(talking: boolean): number | undefined {
  const [startedAt, setStartedAt] = useState<number>();
  if (talking && startedAt === undefined) setStartedAt(now());
  return startedAt;
}
