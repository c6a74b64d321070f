/*
 * Ties a relation model to a React view. One model lives for each `userId`; it reports its states
 * into the hook, and the focus effect tells it when to read. Leaving the screen stops both the
 * reading and the watch on the contacts store, while changing the user disposes of the model.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import { untilDone } from "../../../foundation/async/retries";
import { useFocusEffect } from "../../../platform/navigation";
import { type ContactsState, useContactsStore } from "../../contacts/contactsStore";
import { peerRelationApi } from "./peerRelationApi";
import {
  createPeerRelationModel,
  type PeerRelationModel,
  type PeerRelationState,
  type RelationAction,
  UNKNOWN_RELATION,
} from "./peerRelationModel";

export interface PeerRelation {
  state: PeerRelationState;
  /** Fails with the server's error. */
  run(action: RelationAction): Promise<void>;
}

/**
 * Other fields of the store may change without a new read.
 */
const RELATION_SOURCES = ["contacts", "incoming", "outgoing", "blockedRevision"] as const;

function relationsMayDiffer(now: ContactsState, before: ContactsState): boolean {
  return RELATION_SOURCES.some((source) => now[source] !== before[source]);
}

/** While enabled and on screen, reads the relation anew whenever the contacts or the blocked users change. */
export function usePeerRelation(userId: string, enabled: boolean): PeerRelation {
  // Kept in a ref, so that `run` and the focus effect reach the current model without being made
  // anew for it.
  const model = useRef<PeerRelationModel>(undefined);
  // The state carries its user, because it outlives a change of `userId` by one render.
  const [shown, setShown] = useState<{ userId: string; state: PeerRelationState }>();

  useEffect(() => {
    const created = createPeerRelationModel(peerRelationApi, userId, (state) => setShown({ userId, state }));
    model.current = created;
    return () => {
      // From here on a late answer can no longer call `setShown` for the former user.
      created.dispose();
      setShown(undefined);
    };
  }, [userId]);

  useFocusEffect(
    // biome-ignore lint/correctness/useExhaustiveDependencies: another user has another model, which must load
    useCallback(() => {
      // With `enabled` false this loads nothing, but it tells the model of the pause, so the next
      // enabled read starts by hiding the old relation.
      const read = () =>
        untilDone(async () => model.current?.loadIf(enabled), "[userCard] отношение не получено");
      let stopReading = read();
      const stopFollowing = useContactsStore.subscribe((now, before) => {
        if (!relationsMayDiffer(now, before)) return;
        // Ends the retries of the previous read, so that only one loop runs at a time.
        stopReading();
        stopReading = read();
      });
      return () => {
        stopReading();
        stopFollowing();
      };
    }, [userId, enabled]),
  );

  const run = useCallback(async (action: RelationAction) => model.current?.run(action), []);
  // Right after a switch `shown` still belongs to the former user, whose relation must not appear
  // under the new one.
  return { state: shown?.userId === userId ? shown.state : UNKNOWN_RELATION, run };
}
