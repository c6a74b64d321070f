/*
 * Renders the group call card with a stubbed call API and the real stores, then moves the call on
 * through those stores. The card is never rendered again by hand, so each change seen on screen
 * shows that it follows the stores.
 */
import { screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { settle } from "../../../tests/support/shellState";
import { groupCallApi } from "../../calls/api/groupCallApi";
import { useGroupCallStore } from "../../calls/group/groupCallStore";
import { type ActiveGroupCall, useCallStore } from "../../calls/state/callStore";
import type { RunningGroupCall } from "../../wire/phone";
import type { KindBubbleProps } from "./bubbleProps";
import { GroupCallBubble } from "./GroupCallBubble";

const CALL = { id: "g", conversationId: "team" };
/**
 * The cast lets a message carry just the fields that the card reads.
 */
const bubbleOf = (callId: string) =>
  ({ message: { conversationId: "team", sentAt: 0, groupCall: { callId } } }) as KindBubbleProps;
const joinButton = () => screen.queryByRole("button", { name: "Присоединиться" });

it("follows its call from the first question to the end", async () => {
  const participants = ["a", "b", "c", "d", "e"].map((userId) => ({ userId }));
  vi.spyOn(groupCallApi, "getById").mockResolvedValue({
    ...CALL,
    type: "groupCall",
    participants,
  } as RunningGroupCall);
  await settle(() => renderThemed(<GroupCallBubble {...bubbleOf("g")} />));
  expect([screen.getAllByRole("img").length, joinButton()]).toEqual([3, expect.anything()]);

  // Entering the call whose id is on the card takes the join button away.
  await settle(() => useCallStore.getState().enterGroupCall(CALL as ActiveGroupCall));
  expect(joinButton()).toBeNull();

  // The 125 seconds are shown as 2 whole minutes.
  const ended = { ...CALL, type: "groupCallDiscarded", duration: 125, participantsCount: 3 } as const;
  await settle(() => useGroupCallStore.getState().applyState(ended));
  expect(screen.getByText("2 мин · 3 участника")).toBeTruthy();
});

it("takes a sender's odd call id for an unknown call", async () => {
  vi.spyOn(groupCallApi, "getById").mockRejectedValue(new Error("not found"));
  // Every plain object inherits a "constructor", so a bare lookup in the summaries would find a
  // function. The card must treat the id as having no summary, and the failed request must leave
  // the title standing.
  await settle(() => renderThemed(<GroupCallBubble {...bubbleOf("constructor")} />));
  expect(screen.getByText("Аудиовстреча")).toBeTruthy();
});
