/*
 * Computes the safety code of a transfer key in an effect, and keeps it together with its key so
 * that the two can be compared at each render.
 */
import { useEffect, useState } from "react";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { safetyCode } from "../../transfer/transferKeys";

/** It never gives the code of an earlier key. */
export function useSafetyCode(transferKey: string | null): string | undefined {
  const [known, setKnown] = useState<{ transferKey: string; code: string }>();
  useEffect(() => {
    if (!transferKey) return;
    bestEffort(
      safetyCode(transferKey).then((code) => setKnown({ transferKey, code })),
      "[primary] код безопасности не вычислен:",
    );
  }, [transferKey]);
  // After a change from key A to key B this gives undefined until B's code arrives, even if A's
  // arrives late.
  return known?.transferKey === transferKey ? known.code : undefined;
}
