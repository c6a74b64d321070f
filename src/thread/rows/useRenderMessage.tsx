/*
 * Builds the function that turns a message item into a system line or a `ThreadRow`. What all rows
 * share goes into one memoised `setting`; what differs, such as status, reply target, veil and
 * selection, is worked out here for each item. The function itself changes often, and the
 * comparison in `ThreadRow` then decides which rows are really drawn.
 */
import { useCallback, useMemo, useState } from "react";
import { addrKey, type ChatMessage } from "../../chatdata/model/message";
import { statusGlyph } from "../../chatdata/thread/statusGlyph";
import {
  findMessageByAddress,
  itemMessage,
  itemMessages,
  type MessageItem,
} from "../../chatdata/thread/threadLookup";
import { isForwardable } from "../../chats/actions/messageRules";
import { usePersonLookup } from "../../chats/contacts/personLookup";
import { useLatest } from "../../foundation/useLatest";
import {
  type RevealedVeils,
  reportVeilActiveAny,
  revealReportVeil,
} from "../../rendering/bubbles/reportVeil";
import { SystemLine } from "../../rendering/list/SystemLine";
import { useAuthStore } from "../../session/account/authStore";
import { useMyUserId } from "../../session/account/myUserId";
import type { Selection } from "./SelectableRow";
import { ThreadRow } from "./ThreadRow";
import type { RowSetting, ThreadRows } from "./threadRows";

/**
 * The thread's row renderer for `MessageList`. It hands each row only what that row shows, so a new
 * message, a receipt or a selection draws just the rows that it changes.
 */
export function useRenderMessage(rows: ThreadRows) {
  const { meta, messages, authorName, readOnly, searchTerms, selectedKeys } = rows;
  // Kept here rather than in the row, so a revealed veil stays open when its row is unmounted and
  // mounted again.
  const [revealed, setRevealed] = useState<RevealedVeils>(new Set());
  const actions = useLatest(rows.actions);
  const personOf = usePersonLookup();
  const myUserId = useMyUserId();
  const myName = useAuthStore((state) => state.user?.displayName ?? "");
  const inGroup = meta.type === "group";

  // Rows compare this by identity, so each dependency that changes draws them all. Values that
  // change with single messages, such as `meta` or `revealed`, belong in the callback below.
  const setting = useMemo<RowSetting>(
    () => ({
      self: { id: myUserId, name: myName },
      inGroup,
      readOnly,
      authorName,
      personOf,
      searchTerms,
      actions,
      // The updater form works on the latest set, which keeps `revealed` out of the dependencies.
      reveal: (veiled) => setRevealed((before) => revealReportVeil(before, veiled)),
    }),
    [myUserId, myName, inGroup, readOnly, authorName, personOf, searchTerms, actions],
  );

  return useCallback(
    (item: MessageItem) => {
      const message = itemMessage(item);
      // System lines leave before the row is built, so they have no menu, reactions or checkbox.
      if (message.kind === "system") return <SystemLine text={message.body} />;
      const { replyTo, senderId, deleted } = message;
      return (
        <ThreadRow
          item={item}
          setting={setting}
          status={senderId === setting.self.id && !deleted ? statusGlyph(message, meta) : undefined}
          replied={replyTo && findMessageByAddress(messages, replyTo.senderId, replyTo.msgId)}
          veiled={reportVeilActiveAny(itemMessages(item), revealed)}
          selection={selectedKeys && selectionOf(itemMessages(item), selectedKeys)}
        />
      );
    },
    [setting, meta, messages, revealed, selectedKeys],
  );
}

function selectionOf(
  messages: readonly ChatMessage[],
  selectedKeys: NonNullable<ThreadRows["selectedKeys"]>,
): Selection {
  // Messages that cannot be forwarded do not count: an album with two forwardable photos out of
  // three is selected once those two are.
  const forwardable = messages.filter(isForwardable);
  // Must come first, since `every` is true for an empty list and would report "selected".
  if (forwardable.length === 0) return "unselectable";
  return forwardable.every((message) => selectedKeys.has(addrKey(message))) ? "selected" : "unselected";
}
