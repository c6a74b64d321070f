/*
 * Checks a lazy component through its slow, failed and repeated loads. A stub component stands for
 * the heavy one, and the tests press the buttons of the dialog and the alert as a user would.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { testPlatform } from "../../platform/testing";
import { lazyComponent } from "./lazyComponent";

const Editor = ({ title }: { title: string; onClose(): void }) => title;

async function mountAfterOneFailure() {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Only the first call rejects; later calls deliver the component, so a single retry is enough.
  const importer = vi.fn(async () => Editor).mockRejectedValueOnce(new TypeError("Failed to fetch"));
  const Lazy = lazyComponent(importer, (props) => props.onClose());
  const onClose = vi.fn();
  // The async `act` lets the rejection settle and the alert open before a test presses its
  // buttons.
  await act(async () => renderThemed(<Lazy title="crop" onClose={onClose} />));
  return { Lazy, onClose };
}

it("can be cancelled while its script is slow to come", async () => {
  // This promise never settles, so the component stays in its loading phase.
  const Lazy = lazyComponent(
    () => new Promise<typeof Editor>(() => {}),
    (props) => props.onClose(),
  );
  const onClose = vi.fn();
  renderThemed(<Lazy title="crop" onClose={onClose} />);
  // The dialog appears only after 700 ms, so the button has to be waited for.
  fireEvent.click(await screen.findByText("Отмена"));
  expect(onClose).toHaveBeenCalledOnce();
});

describe("a lazy component whose script did not come", () => {
  it("is fetched again on request, and from then on is there in the first frame", async () => {
    const { Lazy, onClose } = await mountAfterOneFailure();
    await act(async () => testPlatform.alerts.press("Повторить"));
    screen.getByText("crop");
    // Nothing is awaited here: the second mount must find the component already loaded and draw it
    // at once.
    renderThemed(<Lazy title="draw" onClose={onClose} />);
    screen.getByText("draw");
    expect(onClose).not.toHaveBeenCalled();
  });

  it("closes when the user gives up", async () => {
    const { onClose } = await mountAfterOneFailure();
    await act(async () => testPlatform.alerts.press("Отмена"));
    expect(onClose).toHaveBeenCalledOnce();
  });
});
