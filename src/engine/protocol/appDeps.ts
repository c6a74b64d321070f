/*
 * Connects the protocol to the app's stores, server API, encryption and ports. State is handed
 * over as functions that read the stores at each call, so the protocol does not work on an
 * outdated snapshot. Incoming media passes through `autoDownload`, which chooses between the whole
 * file, the poster and nothing.
 */
import { chatWriter, useChatStore } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import { rereadOwnProfile } from "../../chatdata/directory/ownProfile";
import { type ChatMessage, isMediaGone } from "../../chatdata/model/message";
import { stickerEmoji } from "../../chatdata/previews/boundPreview";
import { isVideoKind } from "../../content/envelope/payloads";
import { bestEffort } from "../../foundation/async/bestEffort";
import { useAuthStore } from "../../session/account/authStore";
import { getAppBuild } from "../../session/device/appBuild";
import { getOrCreateDeviceId } from "../../session/device/deviceId";
import { serverClock } from "../../session/serverClock";
import { chatApi } from "../chatApi";
import { e2ee } from "../e2ee/e2ee";
import { enginePorts } from "../ports";
import { typingSender } from "../typing/typingSender";
import { chatSink } from "./chatSink";
import type { ChatProtocolDeps } from "./deps";

/** The protocol's collaborators in the app. Ports are looked up at each call: they are bound after this. */
export const appDeps: ChatProtocolDeps = {
  db: chatDbLazy,
  writer: chatWriter,
  sink: chatSink,
  api: chatApi,
  e2ee,
  now: serverClock.now,
  appBuild: () => String(getAppBuild()),
  state: {
    myUserId: () => useAuthStore.getState().user?.id ?? "",
    myDeviceId: getOrCreateDeviceId,
    // Reads the store anew each time; a reference kept across an await may no longer be what the
    // store holds.
    conversations: () => useChatStore.getState().conversations,
    conversation: (id) => useChatStore.getState().conversations[id],
    ensureHydrated: () => useChatStore.getState().hydrate(),
    ensureThreadLoaded: (id) => useChatStore.getState().hydrateConversation(id),
  },
  hooks: {
    groupCallChanged: (conversationId) => enginePorts.groupCalls.refresh(conversationId),
    // A getter, because `bindEnginePorts` replaces the whole `liveLocation` object. A plain
    // property would hold on to the default that does nothing.
    get liveLocation() {
      return enginePorts.liveLocation;
    },
    incomingMedia: autoDownload,
    stickerEmoji,
    outgoingSent: typingSender.cancel,
    reactionTakenBack: () => enginePorts.reactions.takenBack(),
    restricted: rereadOwnProfile,
    deleteOwnMedia: (blobIds) => enginePorts.media.deleteMedia(blobIds),
    retryMedia: (msgId) => enginePorts.media.retryMediaItem(msgId),
    incomingIngested: ({ id }, result) => enginePorts.notifications.noteBroughtByHub(id, result),
  },
};

/** Waits for nothing: a download must not hold up the messages behind it. */
function autoDownload(message: ChatMessage): void {
  const { media, mediaState, msgId } = message;
  // A message without media, or whose media is gone, has nothing to fetch.
  if (!media || isMediaGone(mediaState)) return;
  if (enginePorts.media.shouldAutoDownload(media)) {
    // The promise is handed to `bestEffort` and not awaited, with a text that names the message if
    // the download fails.
    bestEffort(enginePorts.media.downloadMedia(message), `[chat] авто-скачивание ${msgId} не удалось:`);
  } else if (isVideoKind(media.mediaKind) && media.thumb) {
    // A video that may not be downloaded by itself still gets its poster. Other kinds of media,
    // and videos without a `thumb`, are left alone.
    bestEffort(
      enginePorts.media.downloadThumb(message),
      `[chat] авто-скачивание постера ${msgId} не удалось:`,
    );
  }
}
