import { useState } from "react";
import { addrKey, type ChatMessage, type MessageRef } from "../../chatdata/model/message";
import { isForwardable } from "../../chats/actions/messageRules";
import { useMainNavigation } from "../../routes/routes";

export const FORWARD_SELECTION_MAX = 10;

/** By `addrKey`. A jump may have taken some of them out of the loaded window since. */
export type SelectedMessages = ReadonlyMap<string, MessageRef>;

export interface ForwardSelection {
  /** Undefined outside selection mode. */
  selected: SelectedMessages | undefined;
  start(message: ChatMessage): void;
  toggle(row: readonly ChatMessage[]): void;
  end(): void;
  forward(): void;
}

/** Deselecting a row removes all of its messages; selecting it adds as many as the limit allows. */
export function toggleForwardSelection(
  selected: SelectedMessages,
  row: readonly ChatMessage[],
): SelectedMessages {
  const tapped = byKey(row.filter(isForwardable));
  if ([...tapped.keys()].every((key) => selected.has(key)))
    return new Map([...selected].filter(([key]) => !tapped.has(key)));
  return new Map([...new Map([...selected, ...tapped])].slice(0, FORWARD_SELECTION_MAX));
}

export function useForwardSelection(conversationId: string): ForwardSelection {
  const navigation = useMainNavigation();
  const [selected, setSelected] = useState<SelectedMessages>();
  return {
    selected,
    start: (message) => setSelected(byKey([message])),
    toggle: (row) => setSelected((before) => before && toggleForwardSelection(before, row)),
    end: () => setSelected(undefined),
    forward() {
      const addresses = [...(selected?.values() ?? [])];
      setSelected(undefined);
      navigation.navigate("ForwardPicker", { sourceConversationId: conversationId, addresses });
    },
  };
}

function byKey(messages: readonly ChatMessage[]): SelectedMessages {
  return new Map(
    messages.map((message) => [addrKey(message), { senderId: message.senderId, msgId: message.msgId }]),
  );
}
