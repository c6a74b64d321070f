/*
 * Shows who is in a group call and who has been invited, and turns the same sheet into a picker
 * when more members are to be rung. Its own state is just the choice between these two contents.
 * The lists and limits come in as props, and muting, inviting and closing go back out through
 * callbacks.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, useTheme } from "../../../foundation/theme";
import { Text } from "../../../foundation/trackedToolkit";
import { TextAction } from "../../../uikit/buttons/TextAction";
import { BottomSheet } from "../../../uikit/modals/BottomSheet";
import { SheetItem } from "../../../uikit/modals/SheetItem";
import { SheetScrollView } from "../../../uikit/modals/SheetScrollView";
import { SheetTitle } from "../../../uikit/modals/SheetTitle";
import { IconUserPlus } from "../../../uikit/UiKit";
import type { RunningGroupCall } from "../../../wire/phone";
import { MemberPicker, MemberRow } from "../MemberPicker";
import type { GroupRosterEntry } from "../overlay/roster";

interface ParticipantsSheetProps {
  roster: readonly GroupRosterEntry[];
  invited: RunningGroupCall["invited"];
  /** The members who may still be rung, and how many rings the call has left. */
  candidates: readonly string[];
  /**
   * Serves both as the picker's limit and as the count in its title. At 0 the invite item is not
   * offered.
   */
  ringLeft: number;
  /**
   * Without it the rows carry no mute action.
   */
  isModerator: boolean;
  nameOf(userId: string): string;
  onMute(userId: string): void;
  onInvite(userIds: string[]): void;
  onClose(): void;
}

export function GroupCallParticipantsSheet(props: ParticipantsSheetProps) {
  const { candidates, ringLeft, nameOf, onInvite, onClose } = props;
  // Nothing here sets this back to false: picking ends through ring, which asks the parent to
  // close the sheet.
  const [isPicking, setIsPicking] = useState(false);

  // The sheet asks to be closed right after handing the ids over. It does not wait for the rings,
  // so a failure has to be shown elsewhere.
  function ring(userIds: string[]) {
    onInvite(userIds);
    onClose();
  }

  // The sheet is told to be visible in every render, so it goes away when the parent stops
  // rendering this component on onClose. The invite item needs both a ring left and somebody to
  // ring: with ringLeft at 3 and no candidates it stays out.
  return (
    <BottomSheet visible onClose={onClose} sheetStyle={{ maxHeight: "70%" }}>
      {isPicking ? (
        <MemberPicker
          title={t("groupCall.pickTitle", { count: ringLeft })}
          userIds={candidates}
          limit={ringLeft}
          nameOf={nameOf}
          onRing={ring}
        />
      ) : (
        <SheetScrollView>
          <InCall {...props} />
          <Invited {...props} />
          {ringLeft > 0 && candidates.length > 0 && (
            <SheetItem label={t("groupCall.invite")} Icon={IconUserPlus} onPress={() => setIsPicking(true)} />
          )}
        </SheetScrollView>
      )}
    </BottomSheet>
  );
}

/**
 * Rows are keyed by the id in the conference, so two entries of one user would remain separate
 * rows. onMute gets the userId instead. A row whose microphone is already muted has no action,
 * since a moderator can mute here but not unmute.
 */
function InCall({ roster, isModerator, nameOf, onMute }: ParticipantsSheetProps) {
  return (
    <>
      <SheetTitle text={t("groupCall.inCall")} />
      {roster.map(({ jitsiId, userId, micMuted }) => (
        <MemberRow
          key={jitsiId}
          userId={userId}
          name={nameOf(userId)}
          right={
            isModerator &&
            !micMuted && <TextAction label={t("groupCall.muteMic")} onPress={() => onMute(userId)} />
          }
        />
      ))}
    </>
  );
}

/**
 * The label's key is built from inviteState, so each state needs its own text under
 * groupCall.invite.
 */
function Invited({ invited, nameOf }: ParticipantsSheetProps) {
  const { colors } = useTheme();
  // An empty list drops the heading too. The return stands after useTheme because hooks must run
  // in every render.
  if (invited.length === 0) return null;
  return (
    <>
      <SheetTitle text={t("groupCall.invited")} />
      {invited.map(({ userId, inviteState }) => (
        <MemberRow
          key={userId}
          userId={userId}
          name={nameOf(userId)}
          right={
            <Text style={{ fontSize: fontSize.sm, color: colors.inkSecondary }}>
              {t(`groupCall.invite.${inviteState}`)}
            </Text>
          }
        />
      ))}
    </>
  );
}
