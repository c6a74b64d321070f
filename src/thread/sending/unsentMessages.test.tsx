/*
 * Checks that a retry is sent once while its attempt is running, and can be sent again afterwards.
 */
import { expect, it, vi } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import * as engine from "../../engine/chatEngine";
import { nextTurn } from "../../platform/clock";
import { retrySend } from "./unsentMessages";

it("sends once for a double press on retry, and again after that attempt", async () => {
  const retry = vi.spyOn(engine, "retrySendMessage").mockResolvedValue();
  const message = aMessage("m1");
  retrySend(message);
  retrySend(message);
  expect(retry).toHaveBeenCalledTimes(1);
  // The mocked send must settle first, for its end frees the message id.
  await nextTurn();
  retrySend(message);
  expect(retry).toHaveBeenCalledTimes(2);
});
