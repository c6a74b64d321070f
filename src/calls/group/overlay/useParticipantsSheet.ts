/*
 * Holds the state behind the participants sheet and gathers its props. The invited and the ring
 * counts come from the server when the sheet opens, the members from the chat store, and those in
 * the call from the roster passed in. The candidates are worked out anew in each render, so they
 * follow all three sources.
 */
import { useState } from "react";
import { useChatStore } from "../../../chatdata/chatData";
import { ApiErrorCode, extractApiError, isApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { toast } from "../../../uikit/modals/toast";
import type { RunningGroupCall } from "../../../wire/phone";
import { groupCallApi } from "../../api/groupCallApi";
import { warnRequestFailed } from "../../api/warnRequestFailed";
import type { ActiveGroupCall } from "../../state/callStore";
import { inviteToGroupCall } from "../groupCallActions";
import { inviteCandidates, ringLeft } from "../rules";
import type { GroupRosterEntry } from "./roster";

type Rings = Pick<RunningGroupCall, "invited" | "ringUsed" | "ringMax">;

/**
 * A refusal because the target is not in the call is swallowed; other errors become a toast.
 */
async function muteParticipant(callId: string, userId: string): Promise<void> {
  try {
    await groupCallApi.muteParticipant(callId, userId);
  } catch (error) {
    // Somebody who has just left is silent enough.
    if (!isApiError(error, ApiErrorCode.GroupCallNotJoined))
      toast(extractApiError(error, t("groupCall.muteFailed")));
  }
}

/** Who was invited, and how many rings are left, is asked of the server each time the sheet opens. */
export function useParticipantsSheet(
  call: ActiveGroupCall,
  roster: readonly GroupRosterEntry[],
  myUserId: string,
) {
  const [isOpen, setIsOpen] = useState(false);
  // Until the first answer, ringLeft is 0 and nobody counts as invited.
  const [{ invited, ringUsed, ringMax }, setRings] = useState<Rings>({
    invited: [],
    ringUsed: 0,
    ringMax: 0,
  });
  const members = useChatStore((state) => state.conversations[call.conversationId]?.members);

  // The sheet opens without waiting for the answer. Meanwhile, and after a failure or an answer of
  // another type, it shows the rings it had before.
  function open() {
    setIsOpen(true);
    groupCallApi.getById(call.id).then(
      (state) => state.type === "groupCall" && setRings(state),
      (error) => warnRequestFailed(`[groupCall] приглашённые в ${call.id} не загрузились:`, error),
    );
  }

  // Only a ringing invite excludes a member, so one whose invite is in another state can be picked
  // again. Unloaded members give an empty list.
  const candidates = inviteCandidates({
    memberIds: members?.map(({ userId }) => userId) ?? [],
    inCallIds: new Set([myUserId, ...roster.map(({ userId }) => userId)]),
    ringingIds: new Set(
      invited.filter(({ inviteState }) => inviteState === "ringing").map(({ userId }) => userId),
    ),
  });

  const props = {
    roster,
    invited,
    candidates,
    ringLeft: ringLeft(ringMax, ringUsed),
    isModerator: call.isModerator,
    onMute: (userId: string) => void muteParticipant(call.id, userId),
    onInvite: (userIds: string[]) => void inviteToGroupCall(call.id, userIds),
    onClose: () => setIsOpen(false),
  };
  return { isOpen, open, props };
}
