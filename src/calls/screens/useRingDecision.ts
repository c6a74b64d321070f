import { useEffect, useEffectEvent, useRef, useState } from "react";
import { setTimer } from "../../platform/clock";
import { inviteBannerTtlMs } from "../group/rules";

export type Decision = "accept" | "reject";

interface Ring {
  /** Unix seconds. */
  expiresAt: number | undefined;
  /** False keeps the screen open for another try, as after a refused permission. */
  accept(): Promise<boolean>;
  decline(): void;
  giveUp(): void;
}

/** An invite to a group call is settled once, by whichever comes first: a button, a press on its notification or its time. */
export function useRingDecision({ expiresAt, ...ring }: Ring) {
  const [decision, setDecision] = useState<Decision | null>(null);
  const isSettled = useRef(false);

  function settle(): boolean {
    const isFirst = !isSettled.current;
    isSettled.current = true;
    return isFirst;
  }

  const runOut = useEffectEvent(() => settle() && ring.giveUp());
  useEffect(() => {
    if (decision) return;
    return setTimer(() => runOut(), inviteBannerTtlMs(expiresAt));
  }, [decision, expiresAt]);

  function onAccept(): void {
    if (!settle()) return;
    setDecision("accept");
    void ring.accept().then((isOver) => {
      if (isOver) return;
      isSettled.current = false;
      setDecision(null);
    });
  }

  function onDecline(): void {
    if (!settle()) return;
    setDecision("reject");
    ring.decline();
  }

  return { decision, onAccept, onDecline };
}
