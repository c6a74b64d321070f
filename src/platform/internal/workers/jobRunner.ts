import { setRepeating, setTimer } from "../../clock";
import { PlatformError } from "../../nativeModule";
import { isNode } from "../runtime";
import type { Jobs, OnProgress, Order, Outcome, Report } from "./protocol";

/** A worker that has nothing to do is ended after this time, which gives its memory back. */
const IDLE_LIFE_MS = 20_000;

/** A job that reports its progress is given up after six checks without a word. A phone that slept owes only one. */
const CHECK_MS = 10_000;
const MAX_SILENT_CHECKS = 6;

/** A script that did not come is asked for again after this time. */
const RELOAD_MS = 5_000;

interface JobOptions {
  onProgress?: OnProgress;
  /** These parts of the input are handed over instead of copied, and are empty afterwards. */
  transfer?: Transferable[];
  /** A job that heeds it fails soon afterwards, and has let go of its files by then. */
  signal?: AbortSignal;
}

export interface RunJob<All extends Jobs> {
  <Name extends keyof All & string>(
    name: Name,
    input: Parameters<All[Name]>[0],
    options?: JobOptions,
  ): ReturnType<All[Name]>;
  /** Has the browser keep the script, so that a later job needs no connection. */
  preload(): Promise<void>;
}

/**
 * Runs heavy work off the page's thread, in a worker that starts at first use. Node runs `inNode` in place.
 * Without a connection its script may not come. The jobs wait for it then: what they work on would be lost.
 * Jobs that may hang must report progress, or be short: a silent one fails with "SILENT".
 */
export function jobRunner<All extends Jobs>(
  startWorker: () => Worker,
  inNode: All,
  { mayHang = false } = {},
): RunJob<All> {
  const listeners = new Map<number, (outcome: Outcome) => void>();
  let worker: Promise<Worker> | undefined;
  let cancelIdleEnd: (() => void) | undefined;
  let lastId = 0;

  function end(): void {
    void worker?.then((ended) => ended.terminate());
    worker = undefined;
  }

  /** Ends all jobs, since only the end of their worker frees what a hanging one holds. */
  function giveUp(code: string, message: string): void {
    end();
    for (const listener of [...listeners.values()]) listener({ failure: { code, message } });
  }

  function start(): Promise<Worker> {
    return new Promise((resolve) => {
      const started = startWorker();
      started.onmessage = ({ data }: MessageEvent<Report>) => {
        if ("ready" in data) resolve(started);
        else listeners.get(data.id)?.(data);
      };
      started.onerror = (event) => {
        started.terminate();
        // Only what a script throws is told by an ErrorEvent.
        if (event instanceof ErrorEvent) giveUp("WORKER", "a worker has crashed");
        else setTimer(() => resolve(start()), RELOAD_MS);
      };
    });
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
      const own = worker;
      let silentChecks = 0;
      let stopChecks: (() => void) | undefined;
      const check = () => {
        if (++silentChecks === MAX_SILENT_CHECKS)
          giveUp("SILENT", `"${name}" hangs, or its worker was killed`);
      };
      const cancel = () =>
        void own.then((started) => started.postMessage({ id, cancelled: true } satisfies Order));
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
      own
        .then((started) => {
          if (!listeners.has(id)) return;
          started.postMessage({ id, name, input } satisfies Order, transfer);
          if (mayHang) stopChecks = setRepeating(check, CHECK_MS);
        })
        .catch(reject);
      signal?.addEventListener("abort", cancel);
      if (signal?.aborted) cancel();
    });
  }

  async function preload(): Promise<void> {
    if (isNode) return;
    const tried = startWorker();
    await new Promise((resolve, reject) => {
      tried.onmessage = resolve;
      tried.onerror = () => reject(new PlatformError("NETWORK", "the script of a worker did not come"));
    }).finally(() => tried.terminate());
  }

  function inPlace(name: string, input: unknown, { onProgress, signal }: JobOptions) {
    return inNode[name]?.(input as never, onProgress ?? (() => {}), signal ?? new AbortController().signal);
  }

  const run = (name: string, input: unknown, options: JobOptions = {}) =>
    (isNode ? inPlace : inWorker)(name, input, options);
  return Object.assign(run, { preload }) as RunJob<All>;
}
