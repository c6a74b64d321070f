import { createListeners } from "./listeners";
import { isNode } from "./runtime";

// A page outside returns to `<app>/?link=<encoded app link>`, usually in a tab of its own.
const LINK_PARAMETER = "link";

export const appLinks = createListeners<{ url: string }>();

/** The link that started the app. */
export const launch: { link: string | null } = { link: null };

export function isAppLink(url: string): boolean {
  return /^zuna:\/\//i.test(url);
}

/** For the tab that runs the app: keeps the link it was opened with, and hears those of later tabs. */
export function receiveAppLinks(profile: string): void {
  if (isNode) return;
  launch.link = takeLinkFromAddress();
  channelOf(profile).onmessage = ({ data }) => {
    if (typeof data === "string" && isAppLink(data)) appLinks.emit({ url: data });
  };
}

/** For a tab that found the app running in another. */
export function handOverAppLink(profile: string): void {
  const link = takeLinkFromAddress();
  if (link === null) return;
  channelOf(profile).postMessage(link);
  // A tab that the app opened, as for the cabinet, has done its work, and closing it uncovers the app again.
  if (top?.document.referrer.startsWith(`${location.origin}/`)) top.close();
}

function channelOf(profile: string): BroadcastChannel {
  return new BroadcastChannel(`links:${profile}`);
}

/** A link may carry a one-time code: it stays out of the history, and a reload does not repeat it. */
function takeLinkFromAddress(): string | null {
  const address = new URL(location.href);
  const link = address.searchParams.get(LINK_PARAMETER);
  if (link === null) return null;
  address.searchParams.delete(LINK_PARAMETER);
  history.replaceState(history.state, "", address);
  return isAppLink(link) ? link : null;
}
