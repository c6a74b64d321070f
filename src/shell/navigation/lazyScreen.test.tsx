/*
 * Drives a lazy screen through a failed first fetch and a return of the connection, with no press
 * of the retry button.
 */
import { act, screen, waitFor } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { announceConnection } from "../../foundation/onReturn";
import { lazyScreen } from "./lazyScreen";

it("fetches a screen again by itself when the connection is back", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  // The first call rejects, and later ones give a component that draws the text.
  const importer = vi.fn(async () => () => "the backup").mockRejectedValueOnce(new TypeError("offline"));
  renderScreen(lazyScreen(importer), { name: "RestoreBackup" });
  // The wait matters: the listener for the connection exists only once the failure page is
  // mounted.
  await screen.findByText("Повторить");
  act(announceConnection);
  await waitFor(() => expect(screen.queryByText("the backup")).not.toBeNull());
});
