/*
 * Exercises the full screen and the info page preview through the text they show and the clicks
 * they take. Messages are put into the chat history with `receive`, mostly before rendering, and
 * the results are read from the screen, the route, the clipboard or the list of opened links.
 */
import { act, fireEvent, screen, waitFor } from "@testing-library/react";
import { expect, it } from "vitest";
import { chats, incoming, range, receive, withFreshHistory } from "../../../tests/support/chatHistory";
import { aDescriptor } from "../../../tests/support/messages";
import { renderScreen } from "../../../tests/support/renderScreen";
import { fromMarkdown } from "../../content/richText";
import { getString } from "../../platform/clipboard";
import { testPlatform as t } from "../../platform/testing";
import { SharedMediaScreen } from "./SharedMediaScreen";
import { SharedMediaSection } from "./SharedMediaSection";

withFreshHistory();

/**
 * The number goes into the file name, so the order of the rows can be read from their text.
 */
const file = (n: number) =>
  incoming(n, { kind: "media", body: "", media: aDescriptor("file", { fileName: `plan ${n}.pdf` }) });

/**
 * The category is part of the route, as the screen would otherwise open on media.
 */
function showLinks() {
  const params = { conversationId: "chat", title: "Hike", category: "links" };
  return renderScreen(SharedMediaScreen, { name: "SharedMedia", params, routes: { ChatThread: null } });
}

it("finds a link behind pages of messages that only look as if they held one", async () => {
  // 129 messages whose address stands in a code block, which `extractLinks` skips. They add no
  // entry, so paging has to go on until it reaches message 1.
  const inCode = range(2, 130).map((n) => incoming(n, fromMarkdown("```\nhttps://code.org\n```")));
  await receive(incoming(1, { body: "see https://bank.com@evil.org/x" }), ...inCode);
  showLinks();
  // The row names the host after the "@", while the address that opens keeps its login part.
  fireEvent.click(await screen.findByText("evil.org"));
  await waitFor(() => expect(t.links.opened).toEqual(["https://bank.com@evil.org/x"]));
});

it("copies the links of a message, and shows it in the chat", async () => {
  await receive(incoming(1, { body: "www.a.org\n\nhttps://b.org" }));
  const { route } = showLinks();
  const row = await screen.findByText("a.org · +1");

  fireEvent.contextMenu(row);
  expect(screen.queryByText("Открыть b.org")).not.toBeNull();
  fireEvent.click(screen.getByText("Скопировать ссылку"));
  expect(await getString()).toBe("https://www.a.org\nhttps://b.org");

  fireEvent.contextMenu(row);
  fireEvent.click(screen.getByText("Показать в чате"));
  expect(route().params).toMatchObject({ focusMessage: { senderId: "anna", msgId: "m1", sentAt: 1 } });
});

it("previews the first category that has something, as soon as it has", async () => {
  await receive(incoming(1));
  await chats().hydrateConversation("chat");
  const { route } = renderScreen(() => <SharedMediaSection conversationId="chat" title="Hike" />, {
    routes: { SharedMedia: null },
  });
  // No category has a count yet, so the section leaves out its whole panel, title included.
  expect(screen.queryByText("Медиа, файлы и ссылки")).toBeNull();

  await act(() => receive(...range(2, 6).map(file)));
  const names = await screen.findAllByText(/^plan/, undefined, { timeout: 10_000 });
  // Newest first, and three of the five because the preview of files stops there.
  expect(names.map((name) => name.textContent)).toEqual(["plan 6.pdf", "plan 5.pdf", "plan 4.pdf"]);
  // The label counts all five files, not the three shown. The press carries "files" to the route
  // although no chip was ever chosen.
  fireEvent.click(screen.getByText("Показать все (5)"));
  expect(route()).toMatchObject({ name: "SharedMedia", params: { category: "files" } });
});

it("drops what is deleted, also where the thread has not loaded it", async () => {
  await receive(...range(1, 2).map(file));
  await chats().rehydrate();
  const params = { conversationId: "chat", title: "Hike", category: "files" };
  renderScreen(SharedMediaScreen, { name: "SharedMedia", params });
  await screen.findByText("plan 1.pdf");
  await act(() => chats().removeMessageLocal("chat", "anna", "m1"));
  await waitFor(() => expect(screen.queryByText("plan 1.pdf")).toBeNull());
  // The other file must stay, which tells a removed entry from a list that was emptied.
  expect(screen.queryByText("plan 2.pdf")).not.toBeNull();
});
