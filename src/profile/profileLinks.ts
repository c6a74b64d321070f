import { contactsApi } from "../chats/contacts/contactsApi";
import { bestEffort } from "../foundation/async/bestEffort";
import { ApiErrorCode, isApiError } from "../foundation/errors/apiError";
import { Linking } from "../foundation/trackedToolkit";
import { usePendingNavStore } from "../routes/pendingNavigation";
import { useAppConfigStore } from "../session/config/appConfigStore";

export type ProfileLinkResolution = { kind: "found"; userId: string } | { kind: "notFound" | "failed" };

const PLACEHOLDER = "{userName}";
export const PROFILE_LINK_FALLBACK = `https://zuna.local/u/${PLACEHOLDER}`;

const APP_LINK = /^zuna:\/\/u\/(\w+)\/?$/;
const WEB_LINK = /^https?:\/\/[^/?#]+\/u\/(\w+)\/?(?:[?#].*)?$/;

function liveTemplate(): string {
  const template = useAppConfigStore.getState().serverConfig?.profileLinkUrl;
  return typeof template === "string" && template.includes(PLACEHOLDER) ? template : PROFILE_LINK_FALLBACK;
}

export function profileLinkFor(userName: string, template = liveTemplate()): string {
  return template.replace(PLACEHOLDER, encodeURIComponent(userName));
}

/** Gives the user name that the link leads to. */
export function parseProfileLink(url: string | null | undefined): string | null {
  return (url && (APP_LINK.exec(url) ?? WEB_LINK.exec(url))?.[1]) || null;
}

export function handleProfileLink(url: string | null | undefined): boolean {
  const userName = parseProfileLink(url);
  if (userName) usePendingNavStore.getState().setTarget({ kind: "userByName", userName });
  return userName !== null;
}

export function startProfileLinkListener(): () => void {
  bestEffort(Linking.getInitialURL().then(handleProfileLink), "[profile] ссылка запуска не прочиталась:");
  const subscription = Linking.addEventListener("url", ({ url }) => handleProfileLink(url));
  return () => subscription.remove();
}

/** Never rejects. */
export async function resolveProfileLink(userName: string): Promise<ProfileLinkResolution> {
  try {
    return { kind: "found", userId: (await contactsApi.resolveUsername(userName)).data.user.id };
  } catch (error) {
    return { kind: isApiError(error, ApiErrorCode.UserNotFound) ? "notFound" : "failed" };
  }
}
