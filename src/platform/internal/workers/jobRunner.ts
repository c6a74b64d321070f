import { setRepeating, setTimer } from "../../clock";
import { PlatformError } from "../../nativeModule";
import { isNode } from "../runtime";
import type { Jobs, OnProgress, Order, Outcome, Report } from "./protocol";

/** A worker that has nothing to do is ended after this time, which gives its memory back. */
const IDLE_LIFE_MS = 20_000;

/** A job that reports its progress is given up after six checks without a word. A phone that slept owes only one. */
const CHECK_MS = 10_000;
const MAX_SILENT_CHECKS = 6;

interface JobOptions {
  onProgress?: OnProgress;
  /** These parts of the input are handed over instead of copied, and are empty afterwards. */
  transfer?: Transferable[];
  /** A job that heeds it fails soon afterwards, and has let go of its files by then. */
  signal?: AbortSignal;
}

export type RunJob<All extends Jobs> = <Name extends keyof All & string>(
  name: Name,
  input: Parameters<All[Name]>[0],
  options?: JobOptions,
) => ReturnType<All[Name]>;

/**
 * Runs heavy work off the page's thread, in a worker that starts at first use. Node runs `inNode` in place.
 * Jobs that may hang must report progress, or be short: a silent one fails with "SILENT".
 */
export function jobRunner<All extends Jobs>(
  startWorker: () => Worker,
  inNode: All,
  { mayHang = false } = {},
): RunJob<All> {
  const listeners = new Map<number, (outcome: Outcome) => void>();
  let worker: Worker | undefined;
  let cancelIdleEnd: (() => void) | undefined;
  let lastId = 0;

  function end(): void {
    worker?.terminate();
    worker = undefined;
  }

  /** Ends all jobs, since only the end of their worker frees what a hanging one holds. */
  function giveUp(code: string, message: string): void {
    end();
    for (const listener of [...listeners.values()]) listener({ failure: { code, message } });
  }

  function start(): Worker {
    const started = startWorker();
    started.onmessage = ({ data }: MessageEvent<Report>) => listeners.get(data.id)?.(data);
    started.onerror = () => giveUp("WORKER", "a worker did not start, or has crashed");
    return started;
  }

  function inWorker(
    name: string,
    input: unknown,
    { onProgress, transfer = [], signal }: JobOptions,
  ): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = ++lastId;
      cancelIdleEnd?.();
      worker ??= start();
      worker.postMessage({ id, name, input } satisfies Order, transfer);
      const cancel = () => worker?.postMessage({ id, cancelled: true } satisfies Order);
      signal?.addEventListener("abort", cancel);
      if (signal?.aborted) cancel();
      let silentChecks = 0;
      const check = () => {
        if (++silentChecks === MAX_SILENT_CHECKS)
          giveUp("SILENT", `"${name}" hangs, or its worker was killed`);
      };
      const stopChecks = mayHang ? setRepeating(check, CHECK_MS) : undefined;
      listeners.set(id, (outcome) => {
        silentChecks = 0;
        if ("progress" in outcome) return onProgress?.(outcome.progress);
        listeners.delete(id);
        stopChecks?.();
        signal?.removeEventListener("abort", cancel);
        if (listeners.size === 0) cancelIdleEnd = setTimer(end, IDLE_LIFE_MS);
        if ("result" in outcome) resolve(outcome.result);
        else reject(new PlatformError(outcome.failure.code, outcome.failure.message));
      });
    });
  }

  function inPlace(name: string, input: unknown, { onProgress, signal }: JobOptions) {
    return inNode[name]?.(input as never, onProgress ?? (() => {}), signal ?? new AbortController().signal);
  }

  return (name, input, options = {}) => (isNode ? inPlace : inWorker)(name, input, options) as never;
}
