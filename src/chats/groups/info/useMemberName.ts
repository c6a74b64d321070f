import { resolveMemberName } from "../../../chatdata/directory/memberName";
import { usePersonLookup } from "../../contacts/personLookup";

/** Names a member, or somebody who is about to become one and has no name in the group yet. */
export function useMemberName(): (member: { userId: string; displayName?: string }) => string {
  const personOf = usePersonLookup();
  return ({ userId, displayName }) => resolveMemberName({ ...personOf(userId), memberName: displayName });
}
