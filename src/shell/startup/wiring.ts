import { useChatStore } from "../../chatdata/chatData";
import { closeDb, deleteDbFor } from "../../chatdata/db/handle";
import { usePresenceStore } from "../../chatdata/directory/presenceStore";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { removeAccountMedia } from "../../chatdata/files/mediaDirectory";
import { chatTitleFor } from "../../chats/contacts/chatTitles";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { wipeLocal } from "../../engine/e2ee/e2ee";
import { bindUpdatesPorts } from "../../engine/updates/ports";
import { bindSessionPorts } from "../../session/ports";
import { useShareDraftStore } from "../../thread/composer/shareDraftStore";
import { usePinnedMessagesStore } from "../../thread/pins/pinnedMessagesStore";
import { clearAvatarDiskCache } from "../../uikit/avatars/avatarFiles";
import { clearMoodVideoCache } from "../../uikit/moods/videoCache";
import { markBootstrapStarting, startBootstrap } from "./bootstrap/runner";
import { bindShellPorts } from "./ports/shellPorts";

/**
 * The one place where the subsystems meet: each gets here what it needs of those above it.
 * A port that is not named keeps its default, which does nothing and is done at once.
 * Only stores and services belong here, no screens, so that a whole phone runs without any.
 */
export function wireSubsystems(): void {
  wireSignIn();
  wireSignOut();
  wireContacts();
  wireThread();
}

function wireSignIn(): void {
  bindSessionPorts({
    closeDb,
    markBootstrapStarting,
    startBootstrap: (userId) => void startBootstrap(userId),
    rememberAvatar: (userId, avatarId) => useUserDirectoryStore.getState().remember(userId, avatarId),
    rememberUsers: (cards) => useUserDirectoryStore.getState().rememberUsers(cards),
  });
}

/** The session decides the order of these steps. */
function wireSignOut(): void {
  bindSessionPorts({
    clearContacts: (options) => useContactsStore.getState().clear(options),
    clearUserDirectory: (options) => useUserDirectoryStore.getState().clear(options),
    clearPresence: () => usePresenceStore.getState().clear(),
    clearChats: (options) => useChatStore.getState().clear(options),
    clearPinnedMessages: () => usePinnedMessagesStore.getState().clear(),

    deleteDbFor,
    removeAccountMedia,
    wipeEncryptionKeys: wipeLocal,
    clearAvatarDiskCache,
    clearMoodVideoCache,
  });
}

function wireContacts(): void {
  const { hydrate, refresh, refreshAfterChange, markBlockedStale } = useContactsStore.getState();
  bindShellPorts({
    contactsStore: useContactsStore,
    hydrateContacts: hydrate,
    refreshContacts: refresh,
    chatTitleFor,
  });
  bindUpdatesPorts({ contacts: { refresh: refreshAfterChange, markBlockedStale } });
}

function wireThread(): void {
  const { apply, invalidateAll } = usePinnedMessagesStore.getState();
  bindUpdatesPorts({ pins: { apply, invalidateAll } });
  bindShellPorts({
    heldShareDraft: () => useShareDraftStore.getState().draft,
    setShareDraft: (draft) => useShareDraftStore.getState().set(draft),
    clearShareDraft: () => useShareDraftStore.getState().clear(),
  });
}
