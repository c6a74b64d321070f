// The message list with the thread's rows, over a made-up history that a test moves by hand.
import { createRef } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { useWindowDimensions, View } from "react-native";
import { useReactionsStore } from "../../../src/chatdata/chatData";
import { useUserDirectoryStore } from "../../../src/chatdata/directory/userDirectoryStore";
import type { ConversationMeta } from "../../../src/chatdata/model/conversation";
import type { ChatMessage } from "../../../src/chatdata/model/message";
import { threadItemKey } from "../../../src/chatdata/thread/threadLookup";
import type { RichTextValue } from "../../../src/content/richText";
import { registerAllBundles } from "../../../src/foundation/i18n/registerAllBundles";
import { ThemeProvider, useTheme } from "../../../src/foundation/theme";
import { installThemePatches } from "../../../src/foundation/theme/installThemePatches";
import { type ColorScheme, type ThemePalette, useThemeStore } from "../../../src/foundation/theme/themeStore";
import { NavigationContainer } from "../../../src/platform/navigation";
import { create } from "../../../src/platform/store";
import { MessageList } from "../../../src/rendering/list/MessageList";
import type {
  MessageListHandle,
  MessageListProps,
  ScrollToMessageOptions,
} from "../../../src/rendering/list/messageListProps";
import { useAuthStore } from "../../../src/session/account/authStore";
import type { AuthUser } from "../../../src/session/account/authUser";
import { stickerPanelHeight } from "../../../src/thread/expression/panelHeight";
import type { RowActions } from "../../../src/thread/rows/threadRows";
import { useRenderMessage } from "../../../src/thread/rows/useRenderMessage";
import { EVERY_KIND, NAMES, numbered, REACTIONS, START } from "./messageList/samples";

/**
 * What a test may set on the thread. The thread makes renderMessage itself; covered hides it while
 * it stays mounted, and withPanel takes the height of the sticker panel from under the list.
 */
type Shown = Omit<MessageListProps, "renderMessage"> & { covered?: boolean; withPanel?: boolean };

/**
 * The marks fall on the minutes of numbered messages 5 and 10. Of the messages from "me", 0 to 2
 * lie before the read mark, 9 and 10 between the two marks, and 11 past both.
 */
const META: ConversationMeta = {
  id: "chat",
  type: "group",
  lastMessageAt: 0,
  lastMessagePreview: "",
  unreadCount: 0,
  peerReadUpTo: START + 5 * 60_000,
  peerDeliveredUpTo: START + 10 * 60_000,
};

/**
 * The props live in a store outside React, so a test can change them through set without a hold on
 * the component.
 */
const useShown = create<Shown>()(() => ({ messages: [] }));
const list = createRef<MessageListHandle>();
const authorName = (userId: string) => NAMES[userId] ?? userId;

/** What the list and its rows have asked for, in order. */
export const heard: string[] = [];
/** The keys of the rows last reported as visible. A jump forgets them, as the thread does. */
export const visible = { keys: [] as string[] };

/**
 * Every action leaves a line in heard and does nothing else, so no menu opens and no message is
 * sent again. The height of a press is rounded, which keeps its line free of fractions.
 */
const actions: RowActions = {
  openMessageMenu: ({ msgId }, pageY) => heard.push(`menu ${msgId} ${Math.round(pageY)}`),
  react: ({ msgId }, emoji) => heard.push(`react ${msgId} ${emoji}`),
  showReactors: (reactors) => heard.push(`reactors ${reactors.length}`),
  jumpToAddress: ({ msgId }) => heard.push(`jump ${msgId}`),
  openUser: (userId) => heard.push(`user ${userId}`),
  retrySend: ({ msgId }) => heard.push(`retry ${msgId}`),
  cancelSend: ({ msgId }) => heard.push(`cancel ${msgId}`),
  openMedia: ({ msgId }) => heard.push(`open ${msgId}`),
  toggleForwardSelection: (messages) => heard.push(`select ${messages.length}`),
};

function Thread() {
  // The rest of the props are spread after the recording callbacks below, so a callback that a
  // test passes to set replaces the recording one.
  const { covered, withPanel, ...shown } = useShown();
  const panelHeight = stickerPanelHeight(useWindowDimensions().height);
  const renderMessage = useRenderMessage({
    meta: META,
    messages: shown.messages,
    authorName,
    readOnly: false,
    actions,
  });
  return (
    <View
      style={{ flex: 1, display: covered ? "none" : "flex", backgroundColor: useTheme().colors.background }}
    >
      <MessageList
        ref={list}
        renderMessage={renderMessage}
        onEndReached={() => heard.push("older")}
        onStartReached={() => heard.push("newer")}
        onJumpToLatest={() => heard.push("latest")}
        onVisibleChange={(items) => {
          // Each report replaces the last one whole, so the keys are those of the latest report
          // and not a sum of them.
          visible.keys = items.map(threadItemKey);
        }}
        {...shown}
      />
      {withPanel && <View style={{ height: panelHeight }} />}
    </View>
  );
}

// The texts, the patches and the stores are filled before the first render, so the rows never draw
// without a user, names or reactions.
registerAllBundles();
installThemePatches();
// This id is the senderId of the samples that count as one's own.
useAuthStore.setState({ user: { id: "me", displayName: NAMES.me } as AuthUser });
useUserDirectoryStore.setState({ byId: { boris: { avatarId: null, displayName: NAMES.boris } } });
// The key is the id in META; reactions filed under another conversation would not belong to this
// thread.
useReactionsStore.setState({ byConv: { chat: REACTIONS } });
createRoot(document.querySelector("#root") ?? document.body).render(
  <ThemeProvider>
    {/* Some bubbles open screens. */}
    <NavigationContainer>
      <Thread />
    </NavigationContainer>
  </ThemeProvider>,
);

export function set(shown: Partial<Shown>): void {
  // The state is merged, so props from earlier calls stay until they are overwritten. flushSync
  // makes React update the page before this returns, and a test can measure at once.
  flushSync(() => useShown.setState(shown));
}

/**
 * Filled on demand and by index, so it may have holes outside the windows shown so far.
 */
const history: ChatMessage[] = [];

/** Shows the messages `from` … `to` - 1. Each keeps its identity from window to window, as in the store. */
export function showWindow(from: number, to: number, shown?: Partial<Shown>): void {
  // A message that exists is left alone, a lengthened one too. After the window 10 to 13, the
  // window 12 to 15 makes 13 and 14 and reuses the object of 12.
  for (let index = from; index < to; index++) history[index] ??= numbered(index);
  set({ messages: history.slice(from, to), ...shown });
}

/** Makes one of them taller than the screen, in the windows that are shown from then on. */
export function lengthen(index: number): void {
  // It starts from the plain message again, so a second call does not add another 60 lines. The
  // new object reaches the list with the next showWindow.
  const message = numbered(index);
  history[index] = { ...message, body: message.body + "\nИ ещё строка".repeat(60) };
}

export function showText(text: RichTextValue): void {
  // The text's fields come last and replace those of message 0, while its id and sender stay the
  // same from call to call.
  set({ messages: [{ ...numbered(0), ...text }] });
}

export function showEveryKind(palette: ThemePalette = "zuna", scheme: ColorScheme = "light") {
  // The look is set before the messages, so they are drawn in it from the start. The unread anchor
  // must name a message in EVERY_KIND by both its sender and its id.
  useThemeStore.getState().setPalette(palette);
  useThemeStore.getState().setMode(scheme);
  set({ messages: EVERY_KIND, unreadAnchor: { senderId: "vera", msgId: "forward" } });
}

export async function jumpTo(index: number, options?: ScrollToMessageOptions): Promise<void> {
  // The address is worked out from the index alone, so a test can also jump to a message outside
  // the shown window.
  const { senderId, msgId } = numbered(index);
  visible.keys = [];
  // The keys are emptied before this frame and the scroll, so whatever stands in them later was
  // reported after the call. Without a mounted list the jump does nothing.
  await new Promise(requestAnimationFrame);
  await list.current?.scrollToMessage(senderId, msgId, options);
}
