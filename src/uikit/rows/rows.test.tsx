/*
 * Renders rows, panels and links under a test theme and checks the text they show and the presses
 * they pass on.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { Text } from "../../foundation/trackedToolkit";
import { testPlatform } from "../../platform/testing";
import { ListRow } from "./ListRow";
import { Panel } from "./Panel";
import { TextLinks } from "./TextLinks";

// textContent joins title and subtitle without a blank, hence "Аннаадмин". The last case pins down
// that an icon without subtitle text is not drawn.
it.each([
  [{ subtitleTag: "админ" }, "Аннаадмин"],
  [{ subtitleTag: "админ", subtitle: "в сети" }, "Аннаадмин · в сети"],
  [{ subtitleIcon: <Text>✓</Text>, subtitle: "в сети" }, "Анна✓ в сети"],
  [{ subtitleIcon: <Text>✓</Text> }, "Анна"],
])("composes a row's subtitle, case %#", (props, text) => {
  expect(renderThemed(<ListRow title="Анна" {...props} />).container.textContent).toBe(text);
});

// A disabled row must still be found as a button by its title, but its handler stays uncalled.
it.each([
  [false, 1],
  [true, 0],
])("gives a row with disabled %s %d presses", (disabled, presses) => {
  const onPress = vi.fn();
  renderThemed(<ListRow title="Анна" onPress={onPress} disabled={disabled} />);
  fireEvent.click(screen.getByRole("button", { name: "Анна" }));
  expect(onPress).toHaveBeenCalledTimes(presses);
});

// The panel has no children, so its whole text is the heading. In zuna a label alone gives an
// empty text; in console it steps in for the missing caption.
it.each([
  ["zuna", undefined, ""],
  ["zuna", "Вид", "Вид"],
  ["console", undefined, "# интерфейс"],
  ["console", "Вид", "# вид"],
] as const)("heads a labelled panel in the %s look with the caption %s", (palette, caption, text) => {
  expect(renderThemed(<Panel label="Интерфейс" caption={caption} />, palette).container.textContent).toBe(
    text,
  );
});

it("opens the link that was pressed", () => {
  const links = ["terms", "privacy"].map((key) => ({ key, title: key, url: `https://example.org/${key}` }));
  const { container } = renderThemed(<TextLinks links={links} />);
  fireEvent.click(screen.getByRole("link", { name: "privacy" }));
  expect(container.textContent).toBe("terms · privacy");
  // Comparing the whole list also proves that the other link was not opened.
  expect(testPlatform.links.opened).toEqual(["https://example.org/privacy"]);
});
