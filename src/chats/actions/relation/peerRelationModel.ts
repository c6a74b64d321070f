import { errorCodeOf } from "../../../foundation/errors/errorBody";
import type { RelationType } from "../../../wire/contacts";
import { isAlreadyContactedError } from "../contactActions";
import type { ContactRelation, PeerRelationApi } from "./peerRelationApi";

export type RelationAction = "invite" | "accept" | "block" | "unblock";

export interface PeerRelationState {
  /** Null until it is known. */
  relation: ContactRelation | null;
  busy: RelationAction | null;
}

export interface PeerRelationModel {
  getState(): PeerRelationState;
  load(): Promise<void>;
  /** Null when not enabled. The first load after a pause hides the relation, which may be long out of date. */
  loadIf(enabled: boolean): Promise<void> | null;
  /** Shows the expected outcome at once. Does nothing while another action runs. */
  run(action: RelationAction): Promise<void>;
  dispose(): void;
}

export const UNKNOWN_RELATION: PeerRelationState = { relation: null, busy: null };

const OPERATIONS = {
  invite: "addContact",
  accept: "acceptContact",
  block: "block",
  unblock: "unblock",
} as const;

function relationOf(type: RelationType, canMessage = false, canCall = false): ContactRelation {
  return { type: "contacts.relation", relation: { type }, canMessage, canCall };
}

function expectedRelation(action: RelationAction, before: ContactRelation | null): ContactRelation {
  switch (action) {
    case "invite":
      return relationOf("contactRelationRequestSent", before?.canMessage);
    case "accept":
      return relationOf("contactRelationContact", true, true);
    case "block":
      return relationOf("contactRelationBlocked");
    case "unblock":
      return relationOf("contactRelationNone");
    default:
      throw new Error(`неизвестное действие ${action}`);
  }
}

/** The relation with one user, for as long as a view shows it. */
export function createPeerRelationModel(
  api: PeerRelationApi,
  userId: string,
  onChange: (state: PeerRelationState) => void,
): PeerRelationModel {
  let state = UNKNOWN_RELATION;
  let lastRequest = 0;
  let oldestAccepted = 0;
  let armed = false;
  let disposed = false;

  function change(patch: Partial<PeerRelationState>) {
    if (disposed) return;
    state = { ...state, ...patch };
    onChange(state);
  }

  function dropAnswersInFlight() {
    oldestAccepted = lastRequest + 1;
  }

  async function fetchRelation({ force }: { force: boolean }) {
    const request = ++lastRequest;
    const { data: relation } = await api.getRelation(userId);
    if (request < oldestAccepted || (state.busy && !force)) return;
    // When two loads overlap, the answer to the later one wins.
    oldestAccepted = request;
    change({ relation });
  }

  const load = () => fetchRelation({ force: false });

  return {
    getState: () => state,
    load,

    loadIf(enabled) {
      const isResumed = enabled && !armed;
      armed = enabled;
      if (isResumed && !state.busy) {
        dropAnswersInFlight();
        if (state.relation) change({ relation: null });
      }
      return enabled ? load() : null;
    },

    async run(action) {
      if (state.busy) return;
      const before = state.relation;
      change({ busy: action, relation: expectedRelation(action, before) });
      try {
        await api[OPERATIONS[action]](userId);
      } catch (error) {
        if (action === "invite" && isAlreadyContactedError(errorCodeOf(error))) return;
        change({ relation: before });
        throw error;
      } finally {
        // While the action ran, `busy` kept other answers out; those still to come may predate it.
        dropAnswersInFlight();
        await fetchRelation({ force: true }).catch((error) =>
          console.warn("[userCard] отношение не получено", error),
        );
        change({ busy: null });
      }
    },

    dispose() {
      disposed = true;
    },
  };
}
