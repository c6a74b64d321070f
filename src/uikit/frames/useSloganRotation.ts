/*
 * Runs the cycle of holding a slogan, fading it out, swapping the words and fading the new ones
 * in. Each stage starts the next from its own completion, so stopping the current timer or
 * animation ends the whole chain.
 */
import { useEffect, useState } from "react";
import { type Animated, Easing } from "../../foundation/trackedToolkit";
import { setTimer } from "../../platform/clock";
import { animateTo, useAnimatedValue } from "../motion/animate";

export const SLOGANS = [
  { lead: "auth.slogan.callsLead", tail: "auth.slogan.callsTail", holdMs: 2000 },
  { lead: "auth.slogan.videoLead", tail: "auth.slogan.videoTail", holdMs: 2000 },
  { lead: "auth.slogan.messagesLead", tail: "auth.slogan.messagesTail", holdMs: 2500 },
] as const;

/**
 * As long as this ring and SLOGANS are equally long, each slogan keeps meeting the same anchor.
 */
const ANCHORS = ["auth.slogan.anchorFriends", "auth.slogan.anchorClose", "auth.slogan.anchorFamily"] as const;

const SWAP_STEP_MS = 300;

type Slogan = (typeof SLOGANS)[number];

interface Rotation {
  slogan: Slogan;
  anchor: (typeof ANCHORS)[number];
  /** 0 at rest; the old words leave towards 1 and the new ones arrive from -1. */
  phase: Animated.Value;
}

/**
 * Past the last item the index finds nothing, and the ring begins again at its first.
 */
function after<Item>(item: Item, ring: readonly [Item, ...Item[]]): Item {
  return ring[ring.indexOf(item) + 1] ?? ring[0];
}

export function useSloganRotation(running: boolean): Rotation {
  const phase = useAnimatedValue(0);
  const [words, setWords] = useState<Omit<Rotation, "phase">>({ slogan: SLOGANS[0], anchor: ANCHORS[0] });

  useEffect(() => {
    if (!running) return;
    let stopHolding: () => void;

    function hold(slogan: Slogan) {
      stopHolding = setTimer(() => swapTo(after(slogan, SLOGANS)), slogan.holdMs);
    }

    function swapTo(slogan: Slogan) {
      step(1, Easing.in(Easing.cubic), () => {
        setWords(({ anchor }) => ({ slogan, anchor: after(anchor, ANCHORS) }));
        // The words are invisible at both 1 and -1, so the jump happens unseen.
        phase.setValue(-1);
        step(0, Easing.out(Easing.cubic), () => hold(slogan));
      });
    }

    function step(to: number, easing: (progress: number) => number, next: () => void) {
      // An interrupted animation reports finished as false, and the chain goes no further.
      animateTo(phase, to, SWAP_STEP_MS, easing).start(({ finished }) => finished && next());
    }

    hold(SLOGANS[0]);
    // Setting the phase stops a running step and leaves the current words fully visible.
    return () => {
      stopHolding();
      phase.setValue(0);
    };
  }, [running, phase]);

  return { ...words, phase };
}
