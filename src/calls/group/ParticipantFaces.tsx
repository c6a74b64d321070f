import { View } from "../../foundation/trackedToolkit";
import { UserAvatar } from "../../uikit/UiKit";

const MAX_FACES = 3;
const FACE_SIZE = 26;
const OVERLAP = 8;

/** The first few participants, each overlapping the one before. */
export function ParticipantFaces({
  userIds,
  nameOf,
}: {
  userIds: readonly string[];
  nameOf(userId: string): string;
}) {
  return (
    <View style={{ flexDirection: "row" }}>
      {userIds.slice(0, MAX_FACES).map((userId, index) => (
        <View key={userId} style={index > 0 && { marginLeft: -OVERLAP }}>
          <UserAvatar userId={userId} name={nameOf(userId)} size={FACE_SIZE} />
        </View>
      ))}
    </View>
  );
}
