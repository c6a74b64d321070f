import { setTimer } from "../../clock";
import { PlatformError } from "../../nativeModule";
import { isNode } from "../runtime";
import type { Jobs, OnProgress, Order, Outcome, Report } from "./protocol";

/** A worker that has nothing to do is ended after this time, which gives its memory back. */
const IDLE_LIFE_MS = 20_000;

export type RunJob<All extends Jobs> = <Name extends keyof All & string>(
  name: Name,
  input: Parameters<All[Name]>[0],
  onProgress?: OnProgress,
  /** These parts of the input are handed over instead of copied, and are empty afterwards. */
  transfer?: Transferable[],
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
    onProgress: OnProgress,
    transfer: Transferable[],
  ): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = ++lastId;
      cancelIdleEnd?.();
      worker ??= start();
      worker.postMessage({ id, name, input } satisfies Order, transfer);
      listeners.set(id, (outcome) => {
        if ("progress" in outcome) return onProgress(outcome.progress);
        listeners.delete(id);
        if (listeners.size === 0) cancelIdleEnd = setTimer(end, IDLE_LIFE_MS);
        if ("result" in outcome) resolve(outcome.result);
        else reject(new PlatformError(outcome.failure.code, outcome.failure.message));
      });
    });
  }

  return (name, input, onProgress = () => {}, transfer = []) =>
    (isNode ? inNode[name]?.(input, onProgress) : inWorker(name, input, onProgress, transfer)) as never;
}
