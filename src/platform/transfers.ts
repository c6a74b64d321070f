import { now, setTimer } from "./clock";
import { toPlatformError } from "./internal/errors";
import { disk } from "./internal/files/access";
import { savePieces } from "./internal/files/largeFiles";
import { resolvePath } from "./internal/files/paths";
import { onKill, whileAlive } from "./internal/lifetime";
import { exchange, type Incoming } from "./internal/network/exchange";
import { cutOnReroute } from "./internal/network/routes";
import { PlatformError } from "./nativeModule";

export interface TransferRequest {
  method: "GET" | "PUT";
  url: string;
  headers?: Record<string, string>;
  /** PUT: streamed from this file. */
  fromPath?: string;
  /** GET: a successful answer is streamed into this file. */
  toPath?: string;
  /** GET: what is at `toPath` already is the answer's beginning, and only the rest is asked for. */
  isContinued?: boolean;
  /** GET: a longer answer is cut off, and fails with "TOO_LARGE". */
  maxBytes?: number;
  /** The longest time without any byte moving. */
  idleTimeoutMs?: number;
  /** The longest time for the whole request. */
  timeoutMs?: number;
  /** A total of 0 is unknown. */
  onProgress?: (done: number, total: number) => void;
  progressEveryMs?: number;
}

export interface Transfer {
  /**
   * Any status resolves. Rejects with "TIMEOUT", "CANCELLED" or "NETWORK"; a partial file then stays for
   * the caller to delete.
   */
  done: Promise<{ status: number }>;
  cancel(): void;
}

type Progress = (done: number, total: number) => void;

const PARTIAL_CONTENT = 206;
const isSuccess = (status: number) => status >= 200 && status < 300;

/** Passes on a report at most once an interval, the final one always, and none twice. */
function throttled({ onProgress, progressEveryMs = 0 }: TransferRequest): Progress {
  let last = { at: Number.NEGATIVE_INFINITY, done: -1 };
  return (done, total) => {
    if (done === last.done || (done !== total && now() - last.at < progressEveryMs)) return;
    last = { at: now(), done };
    onProgress?.(done, total);
  };
}

async function* counted({ body, length }: Incoming, from: number, maxBytes: number, onMoved: Progress) {
  let done = from;
  for await (const piece of body) {
    done += piece.length;
    if (done > maxBytes) throw new PlatformError("TOO_LARGE", `the answer has over ${maxBytes} bytes`);
    yield piece;
    onMoved(done, length && from + length);
  }
}

async function run(request: TransferRequest, signal: AbortSignal, onMoved: Progress): Promise<number> {
  const { method, url, fromPath, toPath, isContinued, maxBytes = Number.POSITIVE_INFINITY } = request;
  const held = (isContinued && toPath && (await disk.stat(resolvePath(toPath)))?.size) || 0;
  const headers = { ...request.headers, ...(held > 0 && { Range: `bytes=${held}-` }) };
  const file = fromPath === undefined ? undefined : await disk.read(resolvePath(fromPath));
  const onSent = (done: number) => onMoved(done, file?.size ?? 0);
  signal.throwIfAborted();
  const aborted = new Promise<never>((_, reject) => signal.addEventListener("abort", reject));
  const incoming = await Promise.race([exchange({ method, url, headers, file, signal, onSent }), aborted]);
  if (!isSuccess(incoming.status)) return incoming.status;
  if (file) onSent(file.size);
  if (toPath !== undefined) {
    // A server that knows no ranges sends everything anew.
    const from = incoming.status === PARTIAL_CONTENT ? held : 0;
    const pieces = counted(incoming, from, maxBytes, onMoved);
    await savePieces(pieces, toPath, incoming.length, { append: from > 0 });
  }
  signal.throwIfAborted();
  return incoming.status;
}

export function transfer(request: TransferRequest): Transfer {
  const abort = new AbortController();
  let failure: PlatformError | undefined;

  function fail(code: string, message: string): void {
    failure ??= new PlatformError(code, message);
    abort.abort();
  }

  const limit = (ms: number | undefined) =>
    ms ? setTimer(() => fail("TIMEOUT", "the transfer timed out"), ms) : () => {};
  const cut = () => fail("NETWORK", "Network request failed");
  const report = throttled(request);
  let stopIdleLimit = limit(request.idleTimeoutMs);

  function onMoved(done: number, total: number): void {
    if (abort.signal.aborted) return;
    stopIdleLimit();
    stopIdleLimit = limit(request.idleTimeoutMs);
    report(done, total);
  }

  const done = whileAlive(async () => {
    const watches = [limit(request.timeoutMs), cutOnReroute(request.url, cut), onKill(cut)];
    try {
      return { status: await run(request, abort.signal, onMoved) };
    } catch (error) {
      throw failure ?? toPlatformError(error, "NETWORK");
    } finally {
      for (const stop of [stopIdleLimit, ...watches]) stop();
      // Frees the connection of an answer whose body nobody read.
      abort.abort();
    }
  });
  return { done, cancel: () => fail("CANCELLED", "the transfer was cancelled") };
}
