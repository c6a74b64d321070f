/*
 * Checks that each sending state reaches a screen reader as an image with a Russian label.
 */
import { screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { renderThemed } from "../../../../tests/support/renderThemed";
import { statusGlyph } from "../../../chatdata/thread/statusGlyph";
import { BubbleMeta } from "./BubbleMeta";

// The message is sent at 5, and a mark of 5 already makes it delivered or read, so the cases also
// pin down that an equal mark counts.
it.each([
  ["sending", {}, "Отправляется"],
  ["failed", {}, "Не отправлено"],
  ["queued", {}, "Ждёт отправки"],
  ["sent", {}, "Отправлено"],
  ["sent", { peerDeliveredUpTo: 5 }, "Доставлено"],
  ["sent", { peerReadUpTo: 5 }, "Прочитано"],
] as const)(
  "tells a screen reader how far a message is that is %s with the marks %j",
  (status, marks, label) => {
    renderThemed(
      <BubbleMeta sentAt={5} statusGlyph={statusGlyph({ status, sentAt: 5 }, marks)} color="#000" />,
    );
    expect(screen.queryByRole("img", { name: label })).not.toBeNull();
  },
);
