import { fireEvent, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { chatApi } from "../../engine/chatApi";
import { ReadParticipantsSheet } from "./ReadParticipantsSheet";
import { groupReadParticipants } from "./readStates";

const SENT_AT = 1000;
const [before, then, after] = [999, 1000, 1001].map((ms) => new Date(ms).toISOString()) as [
  string,
  string,
  string,
];
const participants = [
  { userId: "reader", joinedAt: then, readUpTo: then },
  { userId: "receiver", joinedAt: "unreadable", readUpTo: before, deliveredUpTo: then },
  { userId: "sleeper", joinedAt: before, readUpTo: "", deliveredUpTo: before },
  { userId: "latecomer", joinedAt: after, readUpTo: after },
];

it("sorts the members by their marks, and leaves out who joined later", () => {
  expect(groupReadParticipants(participants, SENT_AT)).toEqual({
    read: ["reader"],
    delivered: ["receiver"],
    pending: ["sleeper"],
  });
});

it("offers a retry after a failure, and asks anew at every opening", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(chatApi, "getReadParticipants")
    .mockRejectedValueOnce(new Error("offline"))
    .mockResolvedValueOnce({ data: { participants } } as never)
    .mockResolvedValueOnce({ data: { participants: participants.slice(3) } } as never);
  const props = {
    conversationId: "chat",
    sentAt: SENT_AT,
    nameOf: String,
    onClose() {},
    onUserPress: vi.fn(),
  };
  const { rerender } = renderThemed(<ReadParticipantsSheet {...props} visible />);

  fireEvent.click(await screen.findByText(/Нажмите, чтобы повторить/));
  fireEvent.click(await screen.findByText("sleeper"));
  expect(props.onUserPress).toHaveBeenCalledWith("sleeper");

  rerender(<ReadParticipantsSheet {...props} visible={false} />);
  rerender(<ReadParticipantsSheet {...props} visible />);
  expect(screen.queryByText("sleeper")).toBeNull();
  await screen.findByText("Пока никто не получил");
});
