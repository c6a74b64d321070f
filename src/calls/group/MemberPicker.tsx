import { type ReactNode, useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { ScrollView } from "../../foundation/trackedToolkit";
import { SheetItem } from "../../uikit/modals/SheetItem";
import { SheetTitle } from "../../uikit/modals/SheetTitle";
import { IconCall, IconCheck, ListRow, UserAvatar } from "../../uikit/UiKit";
import { toggleInviteSelection } from "./rules";

interface MemberRowProps {
  userId: string;
  name: string;
  right?: ReactNode;
  selected?: boolean;
  onPress?(): void;
}

export function MemberRow({ userId, name, ...row }: MemberRowProps) {
  return (
    <ListRow
      {...row}
      testID="member-row"
      variant="flat"
      dense
      title={name}
      left={<UserAvatar userId={userId} name={name} size={36} />}
    />
  );
}

interface MemberPickerProps {
  title: string;
  userIds: readonly string[];
  limit: number;
  nameOf(userId: string): string;
  /** Gets the members in the order in which they were picked. */
  onRing(userIds: string[]): void;
}

/** The page of a sheet on which the user picks whom to ring. */
export function MemberPicker({ title, userIds, limit, nameOf, onRing }: MemberPickerProps) {
  const { colors } = useTheme();
  const [picked, setPicked] = useState<string[]>([]);
  return (
    <>
      <SheetTitle text={title} />
      <ScrollView>
        {userIds.map((userId) => (
          <MemberRow
            key={userId}
            userId={userId}
            name={nameOf(userId)}
            selected={picked.includes(userId)}
            right={picked.includes(userId) && <IconCheck size={20} color={colors.brand} />}
            onPress={() => setPicked(toggleInviteSelection(picked, userId, limit))}
          />
        ))}
      </ScrollView>
      <SheetItem
        label={t("groupCall.ringSelected")}
        Icon={IconCall}
        disabled={picked.length === 0}
        onPress={() => onRing(picked)}
      />
    </>
  );
}
