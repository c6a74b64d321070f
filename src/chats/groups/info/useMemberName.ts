import { selectDirectoryEntry } from "../../../chatdata/directory/directoryEntry";
import { resolveMemberName } from "../../../chatdata/directory/memberName";
import { useUserDirectoryStore } from "../../../chatdata/directory/userDirectoryStore";
import { useContactNames } from "../../contacts/contactNames";

/** Names a member, or somebody who is about to become one and has no name in the group yet. */
export function useMemberName(): (member: { userId: string; displayName?: string }) => string {
  const directory = useUserDirectoryStore((state) => state.byId);
  const bookNames = useContactNames();
  return ({ userId, displayName }) =>
    resolveMemberName({
      card: selectDirectoryEntry(directory, userId),
      bookName: bookNames[userId],
      memberName: displayName,
    });
}
