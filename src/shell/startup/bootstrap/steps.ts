import { readCallHistory } from "../../../calls/signalling/runner";
import { useChatStore } from "../../../chatdata/chatData";
import { useUserDirectoryStore } from "../../../chatdata/directory/userDirectoryStore";
import { useContactsStore } from "../../../chats/contacts/contactsStore";
import { usePhoneBookStore } from "../../../chats/phoneBook/phoneBookStore";
import { syncPhoneBookIfDue } from "../../../chats/phoneBook/sync";
import { useServiceChatStore } from "../../../chats/service/serviceChatStore";
import { fetchConversations, syncE2eeStatus } from "../../../engine/chatEngine";
import { useLimitsStore } from "../../../session/account/limitsStore";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { useAvatarProvidersStore } from "../../../uikit/avatars/providersStore";
import { runLocalMigrations } from "../migrations";

export interface BootstrapContext {
  userId: string;
  /** This account has been through the bootstrap on this device before, and its data is still here. */
  isRepeatLogin: boolean;
}

export interface BootstrapStep {
  id: string;
  /** The user is kept waiting for the required steps only. */
  required: boolean | ((context: BootstrapContext) => boolean);
  /** The step to wait for; when that one fails, this one is skipped. */
  after?: string;
  run(context: BootstrapContext): Promise<unknown>;
}

/** Raising it makes every account's next sign-in a first one again. */
export const REGISTRY_VERSION = 1;

/** In the order in which the overlay lists them. */
export const BOOTSTRAP_STEPS: readonly BootstrapStep[] = [
  { id: "migrations", required: true, run: runLocalMigrations },
  { id: "snapshots", required: true, after: "migrations", run: readSnapshots },
  { id: "config", required: true, after: "migrations", run: loadConfig },
  { id: "keys", required: true, after: "migrations", run: () => syncE2eeStatus() },
  {
    id: "contacts",
    required: ({ isRepeatLogin }) => !isRepeatLogin,
    after: "migrations",
    run: () => useContactsStore.getState().refresh(),
  },
  { id: "chats", required: true, after: "snapshots", run: () => fetchConversations() },
  { id: "phonebook", required: false, after: "migrations", run: uploadPhoneBook },
  {
    id: "avatars",
    required: false,
    after: "migrations",
    run: () => useAvatarProvidersStore.getState().load(),
  },
  {
    id: "serviceChat",
    required: false,
    after: "migrations",
    run: () => useServiceChatStore.getState().refresh(),
  },
];

function readSnapshots() {
  return Promise.all([
    useUserDirectoryStore.getState().hydrate(),
    useContactsStore.getState().hydrate(),
    useChatStore.getState().hydrate(),
    readCallHistory(),
    usePhoneBookStore.getState().hydrateBook(),
  ]);
}

function loadConfig() {
  return Promise.all([useAppConfigStore.getState().load(), useLimitsStore.getState().refresh()]);
}

async function uploadPhoneBook() {
  if ((await syncPhoneBookIfDue()) === "failed") throw new Error("sync failed");
}
