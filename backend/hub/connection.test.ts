import { expect, it, vi } from "vitest";
import type { WebSocket } from "ws";
import { HubConnection } from "./connection";

const MEGABYTE = "x".repeat(2 ** 20);

it("cuts off a phone that reads nothing of what others keep sending it, however long its backlog may be", () => {
  const socket = { readyState: 1, OPEN: 1, bufferedAmount: 0, terminate: vi.fn(), send: vi.fn() };
  socket.send.mockImplementation((text: string) => {
    socket.bufferedAmount += text.length;
  });
  const connection = new HubConnection(socket as unknown as WebSocket);
  const send = (megabytes: number) => {
    for (let n = 0; n < megabytes; n++) connection.write(MEGABYTE);
  };

  send(100);
  connection.limitUnread();
  send(32);
  expect(socket.terminate).not.toHaveBeenCalled();
  send(1);
  expect(socket.terminate).toHaveBeenCalled();
});
