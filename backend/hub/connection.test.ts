/*
 * Checks when HubConnection gives up on a phone that does not read. The fake socket only ever adds
 * to bufferedAmount, as if nothing were delivered, and a cut shows as a call of terminate.
 */
import { expect, it, vi } from "vitest";
import type { WebSocket } from "ws";
import { HubConnection } from "./connection";

const MEGABYTE = "x".repeat(2 ** 20);

/** The phone at its other end reads nothing. */
function openConnection() {
  const socket = {
    readyState: 1,
    OPEN: 1,
    bufferedAmount: 0,
    close: vi.fn(),
    terminate: vi.fn(),
    send: vi.fn(),
  };
  socket.send.mockImplementation((text: string) => {
    socket.bufferedAmount += text.length;
  });
  const connection = new HubConnection(socket as unknown as WebSocket);
  const send = (megabytes: number) => {
    // Each record is longer than a frame, so write flushes it at once and the test need not wait
    // for the next tick.
    for (let n = 0; n < megabytes; n++) connection.write(MEGABYTE);
  };
  return { connection, send, cut: socket.terminate };
}

it("cuts off a phone that reads nothing of what others keep sending it, however long its backlog may be", () => {
  const { connection, send, cut } = openConnection();
  send(100);
  connection.limitUnread();
  // The limit is 100 + 32 = 132 megabytes. These reach it without passing it; the next makes 133.
  send(32);
  expect(cut).not.toHaveBeenCalled();
  send(1);
  expect(cut).toHaveBeenCalled();
});

it("waits for no good-bye of a phone that reads nothing, since its backlog would stay in memory", () => {
  const { connection, send, cut } = openConnection();
  // No limit is set here, so it is close that cuts: one megabyte is more than the single frame it
  // tolerates.
  send(1);
  connection.close();
  expect(cut).toHaveBeenCalled();
});
