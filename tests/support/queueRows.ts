import type { OutgoingMediaRow } from "../../src/chatdata/model/outgoingMedia";

/** A photo that waits to be prepared, unless the fields say otherwise. Rows of one time go by their ids. */
export function aRow(msgId: string, fields: Partial<OutgoingMediaRow> = {}): OutgoingMediaRow {
  const isPrepared = fields.stage === "ready" || fields.stage === "uploaded";
  return {
    msgId,
    conversationId: "chat",
    groupId: null,
    position: 0,
    enqueuedAt: 0,
    mediaKind: "photo",
    srcPath: "/source",
    pick: { mime: "image/jpeg" },
    prepared: isPrepared ? { localPath: "/local", mime: "image/jpeg", size: 1 } : null,
    stage: "queued",
    resumeStage: null,
    paused: false,
    randomId: `random-${msgId}`,
    thumbRandomId: null,
    attempts: 0,
    nextAttemptAt: null,
    lastProgressAt: 0,
    lastError: null,
    ...fields,
  };
}

/** An error as the API client throws it. */
export const refusal = (status: number, data?: object) => ({ response: { status, data } });
