import { expect, it } from "vitest";
import { useAppConfigStore } from "../session/config/appConfigStore";
import { parseProfileLink, profileLinkFor } from "./profileLinks";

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
  expect(profileLinkFor("a $&")).toBe(link);
});
