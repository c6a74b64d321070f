import {
  unwatchCall,
  unwatchConversation,
  unwatchUser,
  watchCall,
  watchConversation,
  watchUser,
} from "./outgoingSignals";
import { createTopicSubscription } from "./topicSubscription";

/** The open conversation: typing, live positions and who is in its call. */
export const conversationSubscription = createTopicSubscription({
  watch: watchConversation,
  unwatch: unwatchConversation,
  tag: "conversation",
});

/** The peer of the open direct conversation: presence and mood. */
export const userSubscription = createTopicSubscription({
  watch: watchUser,
  unwatch: unwatchUser,
  tag: "user",
});

/** The running one-to-one call: reactions. */
export const callSubscription = createTopicSubscription({
  watch: watchCall,
  unwatch: unwatchCall,
  tag: "call",
});

const all = [conversationSubscription, userSubscription, callSubscription];

export function resubscribeAll(): void {
  for (const subscription of all) subscription.resubscribe();
}

export function resetSubscriptions(): void {
  for (const subscription of all) subscription.reset();
}
