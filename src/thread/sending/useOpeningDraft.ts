/*
 * Two independent effects prepare the draft from the route's parameters. One claims a share and
 * puts its text and files into the draft; the other reads the message to answer from the local
 * database and starts a reply.
 */
import { useEffect } from "react";
import { chatDbLazy } from "../../chatdata/db/handle";
import { bestEffort } from "../../foundation/async/bestEffort";
import { useRouteParams } from "../../routes/routes";
import { useShareDraftStore } from "../composer/shareDraftStore";
import type { DraftStore } from "./draftStore";

/** Fills the draft with what the thread was opened for: another app's share, or a message to answer. */
export function useOpeningDraft(conversationId: string, draft: DraftStore): void {
  const { claimShareDraft, replyTo } = useRouteParams<"ChatThread">();

  useEffect(() => {
    const share = claimShareDraft && useShareDraftStore.getState().claim();
    if (!share) return;
    const { attach, trackArrival } = draft.getState();
    if (share.text) draft.setState({ text: share.text });
    // The count is announced before the files are awaited, so the draft knows how many are coming.
    void trackArrival(async (onChosen) => {
      onChosen(share.fileCount);
      attach(await share.attachments);
    });
  }, [claimShareDraft, draft]);

  useEffect(() => {
    if (!replyTo) return;
    bestEffort(
      chatDbLazy.getMessageByAddress(conversationId, replyTo.senderId, replyTo.msgId).then((message) => {
        // A message that is missing or deleted starts no reply.
        if (message && !message.deleted) draft.getState().startReply(message);
      }),
      "[chat] цель ответа не прочитана:",
    );
  }, [conversationId, replyTo, draft]);
}
