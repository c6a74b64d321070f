import type { ContactRelation } from "../../chats/actions/relation/peerRelationApi";

/** The one step that can open the chat; "requestSent" has been taken and waits for the peer. */
export type GateAction = "requestSent" | "accept" | "unblock" | "invite";

/** What stands in the composer's place in a direct chat. A gate has no action until the relation is known. */
export type DirectComposerState =
  { kind: "write" } | { kind: "deleted" } | { kind: "gate"; action: GateAction | null };

const GATE_ACTIONS: Partial<Record<ContactRelation["relation"]["type"], GateAction>> = {
  contactRelationRequestSent: "requestSent",
  contactRelationRequestReceived: "accept",
  contactRelationBlocked: "unblock",
};

export function directComposerState(
  readOnly: boolean,
  relation: ContactRelation | null,
  peerDeleted = false,
): DirectComposerState {
  if (peerDeleted) return { kind: "deleted" };
  if (!readOnly || relation?.canMessage) return { kind: "write" };
  return { kind: "gate", action: relation && (GATE_ACTIONS[relation.relation.type] ?? "invite") };
}

export function isReadOnlyThread(state: DirectComposerState): boolean {
  return state.kind !== "write";
}

export function directCallAllowed(state: DirectComposerState): boolean {
  return state.kind === "write";
}
