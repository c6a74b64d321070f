/*
 * Mirrors a call in the ongoing-call notification and passes presses there back to the call. One
 * effect shows the notification again whenever what it displays changes, and another holds the
 * subscription to its actions. The avatar URL and the talk start are worked out here first, so
 * both may still be undefined at the first showing.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { onForeground } from "../../foundation/onForeground";
import { notificationAvatarUrl } from "../../notifications/notificationAvatar";
import {
  buildOngoingCallState,
  hideOngoingCall,
  type OngoingCallAction,
  showOngoingCall,
  subscribeOngoingCallActions,
} from "../oneToOne/ongoingCall";
import type { CallSnapshot } from "./snapshot";
import { useTalkStart } from "./useTalkStart";

interface OngoingCallParams {
  title: string;
  /** A user, or the conversation of a group. */
  avatarOwnerId: string;
  avatarId?: string | null;
  video: boolean;
  snapshot: Pick<CallSnapshot, "status" | "mic">;
  talking: boolean;
  ending: boolean;
  onToggleMic(): void;
  onHangup(): void;
}

export function useOngoingCallNotification(params: OngoingCallParams): void {
  const { title, video, ending } = params;
  const { status, mic } = params.snapshot;
  const avatar = useNotificationAvatar(params.avatarOwnerId, params.avatarId);
  const talkStartedAt = useTalkStart(params.talking);

  useEffect(() => {
    // Cleanup of the previous run comes first, so its foreground listener cannot bring the
    // notification back while the call ends.
    if (ending) return hideOngoingCall();
    const show = () =>
      showOngoingCall(
        buildOngoingCallState({ title, avatar, video, talkStartedAt, snapshot: { status, mic } }),
      );
    show();
    // The user may have swiped the notification away.
    return onForeground(show);
  }, [ending, title, avatar, video, talkStartedAt, status, mic]);

  // Hiding is the cleanup here, not the effect: it covers an unmount without `ending`.
  useEffect(() => hideOngoingCall, []);

  // Reads the callbacks of the latest render, so the subscription need not be renewed when they
  // change.
  const act = useEffectEvent((action: OngoingCallAction) =>
    action === "hangup" ? params.onHangup() : params.onToggleMic(),
  );
  useEffect(() => subscribeOngoingCallActions((action) => act(action)), []);
}

function useNotificationAvatar(ownerId: string, avatarId: string | null | undefined): string | undefined {
  const [avatar, setAvatar] = useState<string>();
  useEffect(() => {
    let isCurrent = true;
    // An answer for an earlier owner or avatar is dropped, so a slow lookup cannot overwrite a
    // newer one.
    void notificationAvatarUrl(ownerId, avatarId).then((url) => isCurrent && setAvatar(url));
    return () => {
      isCurrent = false;
    };
  }, [ownerId, avatarId]);
  return avatar;
}
