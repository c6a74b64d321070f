import { refuse } from "../core/refusal";
import { openingProfile, sendToApp } from "./backToApp";
import type { Exchange } from "./exchange";

/** GET /u/<user name> opens the app at that user's card. Only the app learns whether the name is taken. */
export function serveProfileLink(exchange: Exchange): void {
  const { pathname, searchParams } = exchange.url;
  const userName = /^\/u\/(\w+)\/?$/.exec(pathname)?.[1] ?? refuse("NOT_FOUND");
  sendToApp(exchange, `zuna://u/${userName}`, searchParams.get("profile") ?? openingProfile(exchange));
}
