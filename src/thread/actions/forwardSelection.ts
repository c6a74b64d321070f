import { useState } from "react";
import { addrKey, type ChatMessage } from "../../chatdata/model/message";
import { isForwardable } from "../../chats/actions/messageRules";
import { useMainNavigation } from "../../routes/routes";

export const FORWARD_SELECTION_MAX = 10;

export interface ForwardSelection {
  /** The `addrKey`s of the selected messages; undefined outside selection mode. */
  keys: ReadonlySet<string> | undefined;
  start(message: ChatMessage): void;
  toggle(row: readonly ChatMessage[]): void;
  end(): void;
  forward(): void;
}

/** Deselecting a row removes all of its messages; selecting it adds as many as the limit allows. */
export function toggleForwardSelection(
  selected: ReadonlySet<string>,
  row: readonly ChatMessage[],
): Set<string> {
  const keys = row.filter(isForwardable).map(addrKey);
  if (keys.every((key) => selected.has(key)))
    return new Set([...selected].filter((key) => !keys.includes(key)));
  return new Set([...new Set([...selected, ...keys])].slice(0, FORWARD_SELECTION_MAX));
}

export function useForwardSelection(
  conversationId: string,
  messages: readonly ChatMessage[],
): ForwardSelection {
  const navigation = useMainNavigation();
  const [keys, setKeys] = useState<ReadonlySet<string>>();
  return {
    keys,
    start: (message) => setKeys(new Set([addrKey(message)])),
    toggle: (row) => setKeys((selected) => selected && toggleForwardSelection(selected, row)),
    end: () => setKeys(undefined),
    forward() {
      const addresses = messages
        .filter((message) => keys?.has(addrKey(message)))
        .map(({ senderId, msgId }) => ({ senderId, msgId }));
      setKeys(undefined);
      navigation.navigate("ForwardPicker", { sourceConversationId: conversationId, addresses });
    },
  };
}
