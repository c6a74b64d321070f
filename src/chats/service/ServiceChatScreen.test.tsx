/*
 * Checks that the service chat screen reports a notice as read only while the reader can see it.
 * The store's `markRead` is replaced by a spy, and notices are put straight into the store's
 * state.
 */
import { act } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { coverScreens } from "../../foundation/inSight";
import type { ServiceNotice } from "../../wire/service";
import { ServiceChatScreen } from "./ServiceChatScreen";
import { useServiceChatStore } from "./serviceChatStore";

// The thread's rendering plays no part here, only the screen's effects do.
vi.mock("./BroadcastThread", () => ({ BroadcastThread: () => null }));

it("counts a notice as read only once it can be seen", async () => {
  const markRead = vi.fn(async () => undefined);
  const notice = (seq: number) => ({ id: `n${seq}`, seq, kind: "markdown", body: "", createdAt: "" });
  const receive = (seq: number) =>
    act(async () => useServiceChatStore.setState({ messages: [notice(seq) as ServiceNotice] }));
  useServiceChatStore.setState({ markRead, refresh: async () => undefined });
  const { navigation } = renderScreen(ServiceChatScreen, { routes: { Settings: null } });

  // The cover hides the screen until the returned function is called. The notice that came
  // meanwhile must be marked then, without a new one arriving.
  const endCall = coverScreens();
  await receive(1);
  expect(markRead).not.toHaveBeenCalled();
  await act(async () => endCall());
  expect(markRead.mock.calls).toEqual([[1]]);

  // With another route on top, notice 2 arrives unseen, so the calls stay as they were.
  act(() => navigation.navigate("Settings"));
  await receive(2);
  expect(markRead.mock.calls).toEqual([[1]]);
});
