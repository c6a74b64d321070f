import { syncHandleAt } from "./directWrite";
import { opfsDisk } from "./opfsDisk";

const ROUNDS = 8;
const WRITES = 10;

function timeOf(step: () => void): number {
  const startedAt = performance.now();
  for (let count = 0; count < WRITES; count++) step();
  return performance.now() - startedAt;
}

/**
 * Whether the browser keeps files in memory, as in a private window, which no function tells. On a disk a flush takes
 * many times as long as a write; in memory it has nothing to do.
 */
export async function isInMemory(path: string): Promise<boolean> {
  const handle = await syncHandleAt(path);
  const write = () => void handle.write(new Uint8Array(1), { at: 0 });
  const writing: number[] = [];
  const flushing: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    writing.push(timeOf(write));
    flushing.push(
      timeOf(() => {
        write();
        handle.flush();
      }),
    );
  }
  handle.close();
  await opfsDisk.remove(path);
  // A busy machine only ever lengthens a round, so the shortest counts. Even of these, one can take twice as long as the
  // other in memory. On a disk it is mostly sixteen times and more, and on a quick one hardly ever less than three.
  return Math.min(...flushing) < 2.5 * Math.min(...writing);
}
