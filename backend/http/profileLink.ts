import { refuse } from "../core/refusal";
import { type Exchange, send } from "./exchange";

/** GET /u/<user name> opens the app at that user's card. Only the app learns whether the name is taken. */
export function serveProfileLink({ response, url }: Exchange): void {
  const userName = /^\/u\/(\w+)\/?$/.exec(url.pathname)?.[1] ?? refuse("NOT_FOUND");
  const query = new URLSearchParams({ link: `zuna://u/${userName}` });
  const profile = url.searchParams.get("profile");
  if (profile) query.set("profile", profile);
  send(response, 302, "", { location: `/?${query}` });
}
