import { getErrorCode } from "../../foundation/errors/apiError";
import { setRepeating } from "../../platform/clock";
import { groupCallApi } from "../api/groupCallApi";
import { PING_INTERVAL_MS, pingReaction } from "./rules";

/** "removed" is who no longer belongs to the group. */
export type GoneReason = "ended" | "removed" | "replaced";

type Reaction = ReturnType<typeof pingReaction>;

const reactionTo = (request: Promise<unknown>) =>
  request.then(
    () => undefined,
    (error) => pingReaction(getErrorCode(error)),
  );

function reasonOf(reaction: Reaction | undefined): GoneReason | undefined {
  if (reaction === "leave") return "ended";
  return reaction === "removed" || reaction === "replaced" ? reaction : undefined;
}

/** A room closes without a reason, and only a ping tells it. */
export async function whyRoomClosed(callId: string): Promise<GoneReason | undefined> {
  return reasonOf(await reactionTo(groupCallApi.ping(callId)));
}

/** The server drops a participant who stays silent. This says that the user is still there, until it is stopped. */
export function startGroupCallPresence(callId: string, onGone: (reason: GoneReason) => void): () => void {
  let isStopped = false;

  function report(reaction: Reaction | undefined): void {
    const reason = reasonOf(reaction);
    if (reason && !isStopped) onGone(reason);
  }

  async function tick(): Promise<void> {
    const reaction = await reactionTo(groupCallApi.ping(callId));
    if (reaction !== "rejoin") report(reaction);
    else if (!isStopped) report(await reactionTo(groupCallApi.join(callId)));
  }

  const cancel = setRepeating(() => void tick(), PING_INTERVAL_MS);
  return () => {
    isStopped = true;
    cancel();
  };
}
