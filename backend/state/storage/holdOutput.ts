import type { Socket } from "node:net";
import type { Store } from "./store";

/**
 * Nothing leaves through `socket` before the state is on disk. Answers, hub events, pushes and whatever
 * else is served all end up in these two functions, so none of their authors has to think of it.
 */
export function holdOutput(socket: Socket, { afterSaving }: Store): void {
  const { _write: writeOne, _writev: writeMany } = socket;
  socket._write = (...args) => afterSaving(() => writeOne.apply(socket, args));
  socket._writev = (...args) => afterSaving(() => writeMany?.apply(socket, args));
}
