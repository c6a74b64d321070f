/*
 * Checks how profile links are read and built, and that an opened link outlives a reload until it
 * has been followed.
 */
import { expect, it } from "vitest";
import { usePendingNavStore } from "../routes/pendingNavigation";
import { useAppConfigStore } from "../session/config/appConfigStore";
import {
  handleProfileLink,
  parseProfileLink,
  profileLinkFor,
  startProfileLinkListener,
} from "./profileLinks";

// A query is accepted on a web link but not on an app link. Case matters in the scheme and in
// "/u/", and the whole string has to match, so a link inside a sentence is refused.
it.each([
  ["zuna://u/Anna_1", "Anna_1"],
  ["zuna://u/anna/", "anna"],
  ["https://any.host:8080/u/Anna/?from=qr#top", "Anna"],
  ["http://host/u/anna#top", "anna"],
  ["zuna://u/anna?from=qr", null],
  ["zuna://u/anna/posts", null],
  ["zuna://u/an-na", null],
  ["ZUNA://u/anna", null],
  ["https://host/U/anna", null],
  ["https://host/u/", null],
  ["https://host/x/u/anna", null],
  ["https://host?/u/anna", null],
  ["see zuna://u/anna", null],
  [null, null],
])("reads %s as %s", (url, userName) => {
  expect(parseProfileLink(url)).toBe(userName);
});

it.each([
  ["https://host/u/{userName}?qr", "https://host/u/a%20%24%26?qr"],
  ["https://host/u/", "https://zuna.local/u/a%20%24%26"],
  [undefined, "https://zuna.local/u/a%20%24%26"],
])("with the server's template %s, links to %s", (profileLinkUrl, link) => {
  useAppConfigStore.setState({ serverConfig: { profileLinkUrl } });
  // The name has a space, "$" and "&" to show the escaping; unescaped, "$&" would also have a
  // special meaning in a replacement string.
  expect(profileLinkFor("a $&")).toBe(link);
});

it("follows a link once, also when the page is reloaded before the sign-in", async () => {
  const target = () => usePendingNavStore.getState().target;
  async function reload(): Promise<() => void> {
    // Only the store is reset, as a reload would do, while the tab's memory stays.
    usePendingNavStore.setState({ target: undefined });
    const stop = startProfileLinkListener();
    await new Promise((resolve) => setTimeout(resolve));
    return stop;
  }
  handleProfileLink("zuna://u/anna");
  const stop = await reload();
  expect(target()).toEqual({ kind: "userByName", userName: "anna" });
  // This has to come before stop(), because the running listener is what removes the stored link
  // when the target is cleared.
  usePendingNavStore.getState().clear();
  stop();
  (await reload())();
  expect(target()).toBeUndefined();
});
