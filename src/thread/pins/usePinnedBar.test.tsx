import { act, renderHook, waitFor } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { annas, incoming, receive, withFreshHistory } from "../../../tests/support/chatHistory";
import { chatApi } from "../../engine/chatApi";
import { usePinnedMessagesStore } from "./pinnedMessagesStore";
import { usePinnedBar } from "./usePinnedBar";

withFreshHistory();

function serverPins(...numbers: number[]) {
  const pins = numbers.map((n) => ({ ...annas(n), scope: "all", pinnedAt: new Date(n).toISOString() }));
  vi.spyOn(chatApi, "getPinnedMessages").mockResolvedValue({ data: { pins } } as never);
}

it("goes round the pinned messages that the device holds, and follows arrivals and resyncs", async () => {
  await receive(incoming(1), incoming(2));
  serverPins(1, 2, 3);
  const { result, unmount } = renderHook(() => usePinnedBar("chat"));
  const shows = (preview: string, position: string | null) =>
    waitFor(() => expect(result.current.view).toMatchObject({ preview, position }));

  await shows("text 2", "1 из 2");
  act(result.current.advance);
  await shows("text 1", "2 из 2");
  act(result.current.advance);
  await act(() => receive(incoming(3)));
  await shows("text 3", "1 из 3");

  act(result.current.advance);
  serverPins(1);
  await act(usePinnedMessagesStore.getState().invalidateAll);
  await shows("text 1", null);
  unmount();
});
