/*
 * Renders `RichText` and checks links, copying, mentions, search hits, lists and the two ways back
 * to plain text: too many pieces and a failed layout. Opened addresses, alerts and toasts are
 * recorded by `testPlatform`, which is reset before each test. Results that arrive asynchronously
 * are polled.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { ensureUsers } from "../../chatdata/directory/userLookup";
import { fromMarkdown, type TextEntity } from "../../content/richText";
import { getString } from "../../platform/clipboard";
import { testPlatform } from "../../platform/testing";
import { RichText } from "./RichText";

// With the module mocked, `ensureUsers` fetches nothing and only records its calls, which the
// mention test reads.
vi.mock("../../chatdata/directory/userLookup");

beforeEach(testPlatform.reset);

/**
 * One link over the whole label: "сайт" gives offset 0 and length 4.
 */
const link = (label: string, url: string) => ({
  body: label,
  entities: [{ type: "link", offset: 0, length: label.length, url }],
});

describe("links", () => {
  // In the second case the label lacks the scheme and still counts as the address itself, so no
  // question is asked.
  it.each([
    ["an address in plain text", { body: "https://example.com/a" }],
    ["a link labelled with its address", link("example.com/a", "https://example.com/a")],
  ])("opens %s at once", async (_, text) => {
    renderThemed(<RichText {...text} />);
    fireEvent.click(screen.getByRole("link"));
    await expect.poll(() => testPlatform.links.opened).toEqual(["https://example.com/a"]);
  });

  it("shows where a link with another label leads before it opens", async () => {
    renderThemed(<RichText {...link("bank.example", "https://evil.example")} />);
    fireEvent.click(screen.getByRole("link"));
    expect(testPlatform.alerts.shown).toMatchObject([
      { title: "Открыть ссылку?", message: "https://evil.example" },
    ]);
    // This has to stand before the press: it shows that the alert alone opens nothing.
    expect(testPlatform.links.opened).toEqual([]);
    testPlatform.alerts.press("Открыть");
    await expect.poll(() => testPlatform.links.opened).toEqual(["https://evil.example"]);
  });

  // The first address would run a script. The second holds a right-to-left override, after which
  // "gpj.exe" is displayed as "exe.jpg". In both cases the label stays, without the link role.
  it.each(["javascript:alert(1)", "https://example.com/\u202egpj.exe"])("leaves %j plain text", (url) => {
    renderThemed(<RichText {...link("сайт", url)} />);
    expect(screen.getByText("сайт")).toBeTruthy();
    expect(screen.queryByRole("link")).toBeNull();
  });

  it("keeps a link in one piece that is bold in its middle", () => {
    // The address takes up characters 0 to 14 and the code 16 to 23. Bold at 5 to 7 and at 18 to
    // 20 therefore falls inside each, and splits each into three segments.
    const bold = { type: "bold", offset: 5, length: 3 };
    renderThemed(<RichText body="www.example.com 48151623" entities={[bold, { ...bold, offset: 18 }]} />);
    const links = screen.getAllByRole("link").map(({ textContent }) => textContent);
    expect(links).toEqual(["www.example.com", "48151623"]);
  });

  it("copies a link from its menu and a code at a tap", async () => {
    renderThemed(<RichText body="https://example.com код 48151623" />);
    // On a link the context menu event leads to the same menu as a long press.
    fireEvent.contextMenu(screen.getByText("https://example.com"));
    testPlatform.alerts.press("Скопировать ссылку");
    await expect.poll(getString).toBe("https://example.com");
    fireEvent.click(screen.getByText("48151623"));
    await expect.poll(getString).toBe("48151623");
    expect(testPlatform.toasts).toEqual(["Ссылка скопирована", "Скопировано"]);
  });
});

// The first four bodies exceed the limit of 1000 pieces. Search hits are not counted as pieces;
// there the 24,000 characters go past the message length limit, and the highlight is dropped.
it.each([
  ["list items", "- a\n".repeat(5000)],
  ["empty lines in a list", `- a${"\n".repeat(13_000)}b`],
  ["codes", "1234 ".repeat(5000)],
  ["addresses", "www.a ".repeat(4000)],
  ["search hits", "hit ".repeat(6000)],
])("shows a flood of %s whole, but as plain text", (_, body) => {
  const { container } = renderThemed(<RichText body={body} highlight={["hit"]} />);
  expect(container.textContent).toBe(body);
  expect(container.getElementsByTagName("*").length).toBeLessThan(10);
});

it("names a mention as written until the directory knows better", () => {
  const onMentionPress = vi.fn();
  renderThemed(<RichText {...fromMarkdown("[Аня](zuna://user/anna)")} onMentionPress={onMentionPress} />);
  fireEvent.click(screen.getByText("@Аня"));
  expect(onMentionPress).toHaveBeenCalledWith("anna");
  expect(ensureUsers).toHaveBeenCalledWith(["anna"]);
  // The name is put straight into the store, and `act` lets the mention redraw before the next
  // query.
  act(() =>
    useUserDirectoryStore.setState({ byId: { anna: { avatarId: null, displayName: "Анна Белова" } } }),
  );
  expect(screen.getByText("@Анна Белова")).toBeTruthy();
});

it("paints search hits in text and code, and never in links", () => {
  // The term is only the beginning of each word, yet the hit covers the whole word. The link holds
  // the same beginning and stays unpainted.
  const text = fromMarkdown("**маршрутка** [маршрут](https://example.com)\n```\nмаршруты\n```");
  renderThemed(<RichText {...text} highlight={["марш"]} />);
  expect(screen.getAllByTestId("search-hit").map((hit) => hit.textContent)).toEqual([
    "маршрутка",
    "маршруты",
  ]);
});

it("hangs a list's items beside their markers, unless the lines are limited", () => {
  const { rerender } = renderThemed(<RichText body={"- раз\n- два"} />);
  expect(screen.getAllByText("-")).toHaveLength(2);
  rerender(<RichText body={"- раз\n- два"} numberOfLines={4} />);
  // The query turns the line break into a space, so this matches one text that holds both lines.
  expect(screen.getByText("- раз - два")).toBeTruthy();
});

it("shows the plain body when the layout fails, and tries again after an edit", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const error = vi.spyOn(console, "error").mockImplementation(() => undefined);
  // A null entity makes the layout throw during rendering, which the boundary catches. The console
  // is silenced because that failure is logged.
  const broken = [null] as unknown as TextEntity[];
  const { rerender } = renderThemed(<RichText body="https://example.com" entities={broken} />);
  expect(screen.getByText("https://example.com")).toBeTruthy();
  expect(screen.queryByRole("link")).toBeNull();
  // The body is the same; the change of `entities` alone makes the boundary try again.
  rerender(<RichText body="https://example.com" />);
  expect(screen.getByRole("link")).toBeTruthy();
  warn.mockRestore();
  error.mockRestore();
});
