import { frankingAfterEdit } from "../../content/franking/record";
import type { SuspiciousWindow } from "../model/bookkeeping";
import type { HiddenNotice } from "../model/message";
import type { MessageEdit, RetroDecryptedMessage, StatusChange } from "../writer/inputs";
import type { Revision } from "./windowEdits";

// The sink is told what the writer was asked to do, not the row that came of it. These rules do to the
// copy in memory what the database has done to the row.

export function afterStatusChange(change: StatusChange): Revision {
  return (message) => {
    if (change.status === "sent") {
      return {
        ...message,
        status: "sent",
        serverId: change.serverId,
        sentAt: change.sentAt ?? message.sentAt,
      };
    }
    return message.status === change.status ? undefined : { ...message, status: change.status };
  };
}

export function afterEdit({ body, entities, editedAt, replyTo, franking }: MessageEdit): Revision {
  return (message) => {
    const outdated = editedAt !== undefined && editedAt < (message.editedAt ?? editedAt);
    if (message.deleted || outdated) return undefined;
    // A report is made from this copy, and the new text would count as forged beside the old evidence.
    const evidence =
      editedAt === undefined ? message.franking : frankingAfterEdit(message.franking, franking);
    const reply = replyTo === undefined ? message.replyTo : (replyTo ?? undefined);
    return { ...message, body, entities, editedAt, replyTo: reply, franking: evidence };
  };
}

export function afterDeletion(notice: HiddenNotice | undefined): Revision {
  return ({ entities: _entities, editedAt: _editedAt, ...message }) => ({
    ...message,
    deleted: true,
    body: "",
    deletedNotice: notice ?? message.deletedNotice,
  });
}

export function afterRetroDecrypt(content: RetroDecryptedMessage): Revision {
  return (message) => ({
    ...message,
    ...content,
    ...(message.deleted && { body: "", entities: undefined }),
  });
}

export function afterSuspicion({ senderId, from, to }: SuspiciousWindow): Revision {
  return (message) =>
    message.senderId === senderId && !message.suspicious && from <= message.sentAt && message.sentAt <= to
      ? { ...message, suspicious: true }
      : undefined;
}
