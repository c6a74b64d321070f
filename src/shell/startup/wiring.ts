/*
 * Binds the functions of stores and services to the ports of the session, the chat data, the
 * engine and the updates. One call of wireSubsystems makes the four bindings, and each passes a
 * single object that `satisfies` checks against the type of its port. Some members are functions
 * taken over as they are when the wiring runs. Others are small arrows, which read a store at the
 * time of the call, fix an argument or change the form of a value between the two sides.
 */
import { useGroupCallStore } from "../../calls/group/groupCallStore";
import { applyGroupCallInvite, dismissGroupCallInvite, endLoggedInvite } from "../../calls/group/invites";
import { useCallReactionsStore } from "../../calls/oneToOne/reactions/reactionsStore";
import { acceptCallReaction } from "../../calls/oneToOne/reactions/rules";
import { applyPhoneCall } from "../../calls/signalling/callUpdates";
import { leaveAccountCalls } from "../../calls/signalling/runner";
import { useCallStore } from "../../calls/state/callStore";
import { useChatStore } from "../../chatdata/chatData";
import { closeDb, deleteDbFor } from "../../chatdata/db/handle";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { removeAccountMedia } from "../../chatdata/files/mediaDirectory";
import { bindChatDataPorts, type ChatDataPorts } from "../../chatdata/ports";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { useServiceChatStore } from "../../chats/service/serviceChatStore";
import { e2ee } from "../../engine/e2ee/e2ee";
import { bindEnginePorts, type EnginePorts } from "../../engine/ports";
import { bindUpdatesPorts, type UpdatesPorts } from "../../engine/updates/ports";
import { t } from "../../foundation/i18n/translate";
import {
  acceptLiveStartKey,
  acceptRequestedLiveKey,
  answerLiveKeyRequest,
} from "../../location/live/keyExchange";
import { liveKeyFor, rememberLiveKey } from "../../location/live/liveKeys";
import { useLiveLocationStore } from "../../location/live/liveLocationStore";
import {
  resetLiveLocationOnLogout,
  stopLiveInGoneChat,
  stopLiveOnBubbleDeleted,
} from "../../location/live/liveSharing";
import { clearLocationSnapshots, removeLocationSnapshots } from "../../location/map/locationSnapshot";
import { downloadMedia, downloadThumb, shouldAutoDownload } from "../../media/download/download";
import { retryMediaItem } from "../../media/queue/mediaQueue";
import { chatMediaApi } from "../../media/transfer/chatMediaApi";
import { clearUnsentFiles } from "../../media/unsentFiles";
import { endPlaybackFrom } from "../../media/voice/currentPlayback";
import { noteBroughtByHub } from "../../notifications/push/broughtByHub";
import { withdrawNotifications } from "../../notifications/withdraw";
import { withdrawStaleNotifications } from "../../notifications/withdrawStale";
import { useMoodPhotosStore } from "../../profile/moods/moodPhotosStore";
import { emitPaymentSignal } from "../../profile/payments/paymentSignals";
import { usePhonePaymentStore } from "../../profile/payments/phonePaymentStore";
import { deviceLockSession } from "../../security/account/deviceLock";
import { doubtRecoveryKey } from "../../security/backup/keys/recoveryKeyStorage";
import { useDevicesStore } from "../../security/devices/devicesStore";
import { refreshPrimarySwitch } from "../../security/primarySwitch/refreshPrimarySwitch";
import { bindSessionPorts, type SessionPorts } from "../../session/ports";
import { usePinnedMessagesStore } from "../../thread/pins/pinnedMessagesStore";
import { clearAvatarDiskCache } from "../../uikit/avatars/avatarFiles";
import { toast } from "../../uikit/modals/toast";
import { clearMoodVideoCache } from "../../uikit/moods/videoCache";
import { markBootstrapStarting, startBootstrap } from "./bootstrap/runner";

/**
 * This is the one place where the subsystems meet: each lower folder gets here what it needs of those above it.
 * Every port is bound once and whole, so a forgotten member does not compile.
 * Only stores and services belong here, no screens, so that a whole phone runs without any.
 */
export function wireSubsystems(): void {
  wireSession();
  wireChatData();
  wireEngine();
  wireUpdates();
}

/** The session decides in which order these steps run. */
function wireSession(): void {
  bindSessionPorts({
    closeDb() {
      // Whenever an account's history is closed, its keys leave the memory too.
      e2ee.resetProcessCaches();
      // The caches are reset before the closing begins, and the result of closeDb is handed back
      // so that the caller can wait for it.
      return closeDb();
    },
    retireEncryptionSessions: e2ee.retireSessions,
    doubtRecoveryKey,
    markBootstrapStarting,
    // `void` drops the promise: the session neither waits for the bootstrap nor hears through this
    // port how it ended.
    startBootstrap: (userId) => void startBootstrap(userId),
    rememberAvatar: (userId, avatarId) => useUserDirectoryStore.getState().remember(userId, avatarId),
    rememberUsers: (cards) => useUserDirectoryStore.getState().rememberUsers(cards),

    leaveAccountCalls,
    withdrawNotifications,
    resetDeviceLock: deviceLockSession.reset,
    // Passes no argument, whereas clearLiveCalls in the updates ports calls the same action with
    // `true`. Keep the two apart when changing either.
    clearGroupCalls: () => useGroupCallStore.getState().clear(),
    resetLiveLocation: resetLiveLocationOnLogout,
    clearChats: (options) => useChatStore.getState().clear(options),

    deleteDbFor,
    removeAccountMedia,
    clearUnsentFiles,
    wipeEncryptionKeys: e2ee.wipeLocal,
    clearAvatarDiskCache,
    clearMoodVideoCache,
    clearLocationSnapshots,
  } satisfies SessionPorts);
}

function wireChatData(): void {
  // The shorthand makes the name of each function the name of its port member, so renaming one of
  // them means writing `member: newName` here.
  bindChatDataPorts({
    stopLiveOnBubbleDeleted,
    stopLiveInGoneChat,
    removeLocationSnapshots,
    endPlaybackFrom,
    withdrawStaleNotifications,
  } satisfies ChatDataPorts);
}

function wireEngine(): void {
  // Read once, for its functions. They are passed on without the state object, so they must not
  // depend on `this`.
  const groupCalls = useGroupCallStore.getState();
  bindEnginePorts({
    media: {
      shouldAutoDownload,
      // The engine hands over just the message. The reason "arrived" is fixed here and in the next
      // line, so the engine cannot give another one.
      downloadMedia: (message) => downloadMedia(message, "arrived"),
      downloadThumb: (message) => downloadThumb(message, "arrived"),
      deleteMedia: chatMediaApi.deleteMedia,
      retryMediaItem,
    },
    liveLocation: {
      acceptStartKey: acceptLiveStartKey,
      acceptRequestedKey: acceptRequestedLiveKey,
      answerKeyRequest: answerLiveKeyRequest,
      // The engine supplies three values and the mode "ifEmpty" is added here, so this port cannot
      // ask rememberLiveKey for any other mode.
      rememberKeyIfEmpty: (conversationId, sessionId, key) =>
        rememberLiveKey(conversationId, sessionId, key, { kind: "ifEmpty" }),
      keyFor: liveKeyFor,
      applyPoint: useLiveLocationStore.getState().applyPoint,
    },
    callReactions: {
      // Read at each call, because a call may begin or end long after the wiring. With no active
      // call the optional chain gives undefined, and `??` makes it null.
      activeCallId: () => useCallStore.getState().activeCall?.id ?? null,
      acceptCallReaction,
      launch: useCallReactionsStore.getState().launch,
    },
    groupCalls: { refresh: groupCalls.refresh, applyParticipants: groupCalls.applyParticipants },
    reactions: { takenBack: () => toast(t("chats.reactions.failed")) },
    notifications: { noteBroughtByHub },
  } satisfies EnginePorts);
}

function wireUpdates(): void {
  // These four states are read for their actions, which are then bound once. Values that change,
  // such as `loaded` or the ringing invite below, are read inside arrows instead, since a copy
  // made here would stay as it was at start.
  const contacts = useContactsStore.getState();
  const liveLocation = useLiveLocationStore.getState();
  const pins = usePinnedMessagesStore.getState();
  const groupCalls = useGroupCallStore.getState();
  bindUpdatesPorts({
    contacts: { refresh: contacts.refreshAfterChange, markBlockedStale: contacts.markBlockedStale },
    pins: { apply: pins.apply, invalidateAll: pins.invalidateAll },
    payments: {
      // The port gets no promise back, so whoever asks for the refresh cannot wait for it.
      refreshPhonePayment: () => void usePhonePaymentStore.getState().refresh(),
      emitPaymentSignal,
    },
    liveLocation: { refresh: liveLocation.refresh, forget: liveLocation.forget },
    devices: {
      // Asked anew each time: `loaded` copied at the wiring would keep its first value.
      isLoaded: () => useDevicesStore.getState().loaded,
      refreshSilently: () => useDevicesStore.getState().refresh({ silent: true }),
      refreshPrimarySwitch,
    },
    moodPhotos: { refresh: useMoodPhotosStore.getState().refresh },
    serviceChat: useServiceChatStore.getState(),
    calls: { apply: applyPhoneCall },
    groupCalls: {
      refresh: groupCalls.refresh,
      // The argument is fixed to `true` here, unlike in the session's clearGroupCalls, which gives
      // none.
      clearLiveCalls: () => groupCalls.clear(true),
      // Here an absent invite is turned into undefined, while activeCallId in the engine ports
      // gives null for an absent call.
      ringingInvite: () => useCallStore.getState().incomingGroupCall ?? undefined,
      applyInvite: applyGroupCallInvite,
      endInvite: endLoggedInvite,
      // The updates know a bare call id, but dismissGroupCallInvite takes an object that holds it.
      // The reason goes through unchanged.
      dismissInvite: (callId, reason) => dismissGroupCallInvite({ callId }, reason),
    },
  } satisfies UpdatesPorts);
}
