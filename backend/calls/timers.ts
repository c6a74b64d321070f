import type { Backend } from "../backend";
import { describeCrash } from "../core/refusal";
import { SECOND_MS } from "../core/time";
import { awaitParticipants, settleGroupCall } from "../groupCalls/lifecycle";
import { awaitBothSides, settleDirectCalls } from "./directCalls";

/** Looks at the running calls each second. Their deadlines are stored, so they hold across a restart. */
export function startCallTimers(backend: Backend): () => void {
  awaitBothSides(backend);
  awaitParticipants(backend);
  const timer = setInterval(() => {
    try {
      settleDirectCalls(backend);
      for (const groupId of backend.state.runningGroupCalls.keys()) settleGroupCall(backend, groupId);
    } catch (error) {
      backend.log(`call timers failed: ${describeCrash(error)}`);
    }
  }, SECOND_MS);
  return () => clearInterval(timer);
}
