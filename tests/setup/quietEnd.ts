import type { Writable } from "node:stream";
import { afterAll } from "vitest";

// Work that outlives the last test of a file still logs, and Vitest fails the whole run for a line that
// comes while it closes. The streams are silenced and not the functions, since the app keeps some of those.
const streams: Writable[] = [Reflect.get(console, "_stdout"), Reflect.get(console, "_stderr")];

// The file before this one may have run in the same process.
for (const stream of streams) Reflect.deleteProperty(stream, "write");

afterAll(() => {
  for (const stream of streams) stream.write = () => true;
});
