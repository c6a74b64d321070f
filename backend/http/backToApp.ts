import { type Exchange, send } from "./exchange";

/** Several users can share one browser, and the address of the page that came here tells which of them it is. */
export const openingProfile = ({ request }: Exchange): string | undefined =>
  URL.parse(request.headers.referer ?? "")?.searchParams.get("profile") ?? undefined;

/** Leads the browser to the app, which hands the link to the tab in which that profile runs. */
export function sendToApp({ response }: Exchange, link: string, profile: string | undefined): void {
  send(response, 303, "", { location: `/?${new URLSearchParams({ link, ...(profile && { profile }) })}` });
}
