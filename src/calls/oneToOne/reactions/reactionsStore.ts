/*
 * Holds the bubbles now in flight and starts new ones. A launch plans the flights, admits them
 * under the limit and schedules their sounds, and a local reaction is also sent to the peer.
 */
import { sendCallReaction } from "../../../engine/realtime/outgoingSignals";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { randomBytes } from "../../../platform/random";
import { create } from "../../../platform/store";
import { playReactionBubbles } from "./bubbleSounds";
import { admitFlights, type CallReaction, planLaunches, type ReactionFlight } from "./rules";

interface CallReactionsState {
  /** The oldest comes first. */
  flights: readonly ReactionFlight[];
  launch(reaction: CallReaction): void;
  remove(id: number): void;
  reset(): void;
}

/**
 * The counter outlives a reset, so a late removal from an earlier bubble cannot hit a new one.
 */
let lastFlightId = 0;
const nextFlightId = () => ++lastFlightId;
/**
 * Two bytes give 0 to 65535, so the result stays below 1: the bytes 80 00 in hex make 0.5.
 */
const randomFraction = () => new DataView(randomBytes(2).buffer).getUint16(0) / 2 ** 16;

export const useCallReactionsStore = create<CallReactionsState>()((set, get) => ({
  flights: [],
  launch(reaction) {
    const added = planLaunches(reaction, nextFlightId, randomFraction);
    set({ flights: admitFlights(get().flights, added) });
    playReactionBubbles(added);
  },
  remove: (id) => set({ flights: get().flights.filter((flight) => flight.id !== id) }),
  reset: () => set({ flights: [] }),
}));

/** The own bubbles fly whether or not the hub is there. */
export function sendReaction(callId: string, emoji: string, count: number): void {
  useCallReactionsStore.getState().launch({ emoji, count, mine: true });
  bestEffort(sendCallReaction(callId, emoji, count), "[call] реакция не ушла:");
}
