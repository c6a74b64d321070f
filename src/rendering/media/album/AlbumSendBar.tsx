/*
 * Sums up the sending of an own album in one line of text and, where something can be done, one
 * button. Each render joins the messages with their queue items and upload progress, and
 * summarizeAlbum reduces the result to a mode and totals. The mode then picks both the label and
 * the action, so the two can't disagree. A finished album draws nothing. While the mode carries a
 * countdown, a timer forces a render every second, because the time itself is in no store.
 */
import { useEffect, useReducer } from "react";
import { type ChatMessage, mediaAddress } from "../../../chatdata/model/message";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { formatBytes } from "../../../foundation/format/bytes";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, radius, spacing, useTheme } from "../../../foundation/theme";
import { Pressable, Text, View } from "../../../foundation/trackedToolkit";
import { pauseMediaGroup, resumeMediaGroup } from "../../../media/queue/mediaQueue";
import { groupKeyOf } from "../../../media/queue/queuePolicy";
import { queueItemIn, useSendQueueStore } from "../../../media/queue/sendQueueStore";
import { useMediaProgressStore } from "../../../media/transfer/progressStore";
import { now, setRepeating } from "../../../platform/clock";
import { type IconComponent, IconPause, IconPlay, IconRefresh } from "../../../uikit/UiKit";
import { type AlbumEntry, type AlbumSummary, summarizeAlbum } from "./summarizeAlbum";

type Entry = AlbumEntry & { message: ChatMessage };

interface BarAction {
  Icon: IconComponent;
  label: string;
  run(): void;
}

/** The bar may end the bubble, which cuts off what reaches below it. */
const ACTION_SLOP = { top: 16, right: 8, bottom: 8, left: 8 };

interface AlbumSendBarProps {
  messages: readonly ChatMessage[];
  onRetry?(message: ChatMessage): void;
}

/** Says in one line how far an own album is, with one button for the whole of it. */
export function AlbumSendBar({ messages, onRetry }: AlbumSendBarProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const entries = useEntries(messages);
  const summary = summarizeAlbum(entries, now());
  // An object mode is the server wait with its seconds. This hook has to stay above the early
  // return, or the number of hooks would change when the album is done.
  useTickEverySecond(typeof summary.mode === "object");
  if (summary.mode === "done") return null;

  const action = actionOf(summary, entries, onRetry);
  return (
    <View style={styles.bar}>
      <Text numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.75} style={styles.label}>
        {labelOf(summary)}
      </Text>
      {action && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={action.label}
          hitSlop={ACTION_SLOP}
          onPress={action.run}
        >
          <action.Icon color={colors.brand} size={18} />
        </Pressable>
      )}
    </View>
  );
}

function useEntries(messages: readonly ChatMessage[]): Entry[] {
  // Both selectors take the whole map, so progress on any message rerenders the bar, including
  // those outside this album.
  const items = useSendQueueStore((state) => state.items);
  const progress = useMediaProgressStore((state) => state.progress);
  // The order of the spreads matters. The message's failed status is a default that a phase from
  // the queue item replaces: a failed message that is queued again as "waiting" counts as waiting.
  // Progress comes last, so the store's value stands.
  return messages.map((message) => ({
    message,
    phase: message.status === "failed" ? "failed" : undefined,
    ...queueItemIn(items, message.msgId),
    progress: progress[mediaAddress(message)],
  }));
}

function useTickEverySecond(isCounting: boolean): void {
  // The count is unused; a new number on each tick is what makes React render again, and with it
  // now() is read afresh.
  const [, tick] = useReducer((ticks: number) => ticks + 1, 0);
  // The value setRepeating returns is the effect's cleanup, so the timer stops when the countdown
  // ends or the bar unmounts.
  useEffect(() => (isCounting ? setRepeating(tick, 1000) : undefined), [isCounting]);
}

/**
 * The early checks take every mode but "sending", as "done" has already returned in the bar. With
 * a total of 0 bytes the label gives counts alone, instead of a size of nothing.
 */
function labelOf({ mode, done, total, failed, sentBytes, totalBytes }: AlbumSummary): string {
  if (typeof mode === "object") return t("chats.album.waitServer", { seconds: mode.waitServer });
  if (mode === "waitNetwork") return t("chats.album.waitNetwork");
  if (mode === "paused") return t("chats.album.paused", { done, total });
  if (mode === "failed") return t("chats.album.failed", { count: failed });
  if (totalBytes === 0) return t("chats.album.sendingNoSize", { done, total });
  return t("chats.album.sending", {
    done,
    total,
    sent: formatBytes(sentBytes),
    size: formatBytes(totalBytes),
  });
}

function actionOf(
  { mode }: AlbumSummary,
  entries: readonly Entry[],
  onRetry: AlbumSendBarProps["onRetry"],
): BarAction | undefined {
  // The first message speaks for the album, which relies on all its messages sharing one group
  // key.
  const groupKey = entries[0] ? groupKeyOf(entries[0].message) : "";
  // Builds the press handler without running anything; the queue is touched on the press, and
  // bestEffort takes the promise because nobody awaits it.
  const forGroup = (change: (groupKey: string) => Promise<void>) => () =>
    bestEffort(change(groupKey), "[queue] действие с альбомом не удалось:");
  // Uses the merged phase, so a message whose queue item has moved on from failure is not retried.
  const failed = entries.filter(({ phase }) => phase === "failed");
  switch (mode) {
    case "sending":
      return { Icon: IconPause, label: t("chats.album.pause"), run: forGroup(pauseMediaGroup) };
    case "paused":
      return { Icon: IconPlay, label: t("chats.album.resume"), run: forGroup(resumeMediaGroup) };
    // Without onRetry this gives undefined, and the bar shows the failure with no button.
    case "failed":
      return (
        onRetry && {
          Icon: IconRefresh,
          label: t("chats.album.retry"),
          // Retries go out one after another in album order without waiting for each other;
          // messages that did not fail are left alone.
          run: () => failed.forEach(({ message }) => void onRetry(message)),
        }
      );
    // Waiting for the network or the server ends here: the label explains the delay and there is
    // no button.
    default:
      return undefined;
  }
}

const useStyles = makeStyles(({ colors }) => ({
  bar: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.sm,
    minHeight: 32,
    marginTop: 2,
    paddingLeft: spacing.sm,
    paddingRight: spacing.md,
    borderRadius: radius.sm,
    backgroundColor: colors.brandHalf,
  },
  label: { flex: 1, color: colors.ink, fontSize: fontSize.xs, lineHeight: lineHeight.xs },
}));
