import { entityEnd, type RichTextValue, type TextEntity } from "../../content/rich/value";
import { type ChatMessage, isSameMessage } from "../model/message";
import { isSameSeries } from "./threadItems";

/** The whole text of which the message is a part, as it was before it was split for sending. */
export function seriesRichText(window: readonly ChatMessage[], message: ChatMessage): RichTextValue {
  const parts = seriesAround(window, message).filter((part) => part.body);
  // In an album without a text message, each caption stands alone and is not part of a longer text.
  if (parts.length < 2 || !parts.some((part) => part.kind === "text")) {
    return richText(message.body, message.entities);
  }
  const entities: TextEntity[] = [];
  let start = 0;
  for (const part of parts) {
    for (const entity of part.entities ?? []) {
      if (entityEnd(entity) <= part.body.length) entities.push({ ...entity, offset: start + entity.offset });
    }
    start += part.body.length + 1;
  }
  return richText(parts.map((part) => part.body).join("\n"), entities);
}

function seriesAround(window: readonly ChatMessage[], message: ChatMessage): ChatMessage[] {
  const group = window.filter(
    ({ senderId, groupId }) => senderId === message.senderId && groupId === message.groupId,
  );
  const place = group.findIndex((held) => isSameMessage(held, message));
  if (place < 0) return [];
  const belongs = (other: ChatMessage | undefined) =>
    (other?.kind === "text" || other?.kind === "media") && isSameSeries(message, other);
  let first = place;
  let last = place;
  while (belongs(group[first - 1])) first--;
  while (belongs(group[last + 1])) last++;
  return group.slice(first, last + 1);
}

function richText(body: string, entities: TextEntity[] | undefined): RichTextValue {
  return entities?.length ? { body, entities } : { body };
}
