/*
 * Reads and builds links to profiles, and turns an opened link into a pending navigation target.
 * The link is also kept in the tab's memory, from where the listener takes it up again after a
 * reload. The stored copy goes once the pending target is cleared or replaced by one of another
 * kind. Looking up the user behind the name is a separate request.
 */
import { contactsApi } from "../chats/contacts/contactsApi";
import { bestEffort } from "../foundation/async/bestEffort";
import { ApiErrorCode, isApiError } from "../foundation/errors/apiError";
import { Linking } from "../foundation/trackedToolkit";
import { readTabItem, removeTabItem, setTabItem } from "../platform/tabMemory";
import { usePendingNavStore } from "../routes/pendingNavigation";
import { useAppConfigStore } from "../session/config/appConfigStore";

export type ProfileLinkResolution = { kind: "found"; userId: string } | { kind: "notFound" | "failed" };

const PLACEHOLDER = "{userName}";
export const PROFILE_LINK_FALLBACK = `https://zuna.local/u/${PLACEHOLDER}`;

/** Holds the link until it is followed: on the way to an account the page may be loaded anew. */
const LINK_KEY = "profileLink";

const APP_LINK = /^zuna:\/\/u\/(\w+)\/?$/;
/**
 * Any host matches. The name may be followed by one slash and then by a query or a fragment, but
 * not by a further path segment.
 */
const WEB_LINK = /^https?:\/\/[^/?#]+\/u\/(\w+)\/?(?:[?#].*)?$/;

function liveTemplate(): string {
  const template = useAppConfigStore.getState().serverConfig?.profileLinkUrl;
  // A template without the placeholder would give the same link for everyone, so the fallback
  // takes its place.
  return typeof template === "string" && template.includes(PLACEHOLDER) ? template : PROFILE_LINK_FALLBACK;
}

export function profileLinkFor(userName: string, template = liveTemplate()): string {
  // The encoding also escapes "$", so a name can't act as a replacement pattern.
  return template.replace(PLACEHOLDER, encodeURIComponent(userName));
}

/** Gives the user name that the link leads to. */
export function parseProfileLink(url: string | null | undefined): string | null {
  return (url && (APP_LINK.exec(url) ?? WEB_LINK.exec(url))?.[1]) || null;
}

export function handleProfileLink(url: string | null | undefined): boolean {
  const userName = parseProfileLink(url);
  // A link that isn't for a profile leaves the stored link and the target as they were.
  if (!url || !userName) return false;
  setTabItem(LINK_KEY, url);
  usePendingNavStore.getState().setTarget({ kind: "userByName", userName });
  return true;
}

export function startProfileLinkListener(): () => void {
  // The subscription reports changes only, so an empty target at the start doesn't remove the
  // stored link before it is read below.
  const stopForgetting = usePendingNavStore.subscribe(({ target }) => {
    if (target?.kind !== "userByName") removeTabItem(LINK_KEY);
  });
  // The launch link comes first, and the stored one is tried only if that isn't a profile link.
  bestEffort(
    Linking.getInitialURL().then((url) => handleProfileLink(url) || handleProfileLink(readTabItem(LINK_KEY))),
    "[profile] ссылка запуска не прочиталась:",
  );
  const subscription = Linking.addEventListener("url", ({ url }) => handleProfileLink(url));
  return () => {
    subscription.remove();
    stopForgetting();
  };
}

/** Never rejects. */
export async function resolveProfileLink(userName: string): Promise<ProfileLinkResolution> {
  try {
    return { kind: "found", userId: (await contactsApi.resolveUsername(userName)).data.user.id };
  } catch (error) {
    // Only the server's answer that the user doesn't exist counts as "notFound"; a lost
    // connection, for example, gives "failed".
    return { kind: isApiError(error, ApiErrorCode.UserNotFound) ? "notFound" : "failed" };
  }
}
