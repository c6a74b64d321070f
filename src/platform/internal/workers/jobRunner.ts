import { setTimer } from "../../clock";
import { PlatformError } from "../../nativeModule";
import { isNode } from "../runtime";
import type { Jobs, OnProgress, Order, Outcome, Report } from "./protocol";

/** A worker that has nothing to do is ended after this time, which gives its memory back. */
const IDLE_LIFE_MS = 20_000;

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

/** Runs heavy work off the page's thread, in a worker that starts at first use. Node runs `inNode` in place. */
export function jobRunner<All extends Jobs>(startWorker: () => Worker, inNode: All): RunJob<All> {
  const listeners = new Map<number, (outcome: Outcome) => void>();
  let worker: Worker | undefined;
  let cancelIdleEnd: (() => void) | undefined;
  let lastId = 0;

  function end(): void {
    worker?.terminate();
    worker = undefined;
  }

  function start(): Worker {
    const started = startWorker();
    started.onmessage = ({ data }: MessageEvent<Report>) => listeners.get(data.id)?.(data);
    started.onerror = () => {
      end();
      const failure = { code: "WORKER", message: "a worker did not start, or has crashed" };
      for (const listener of [...listeners.values()]) listener({ failure });
    };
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
      listeners.set(id, (outcome) => {
        if ("progress" in outcome) return onProgress?.(outcome.progress);
        listeners.delete(id);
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
