/*
 * Runs jobs as orders arrive, without waiting for earlier ones, and posts progress and outcome
 * under the order's id.
 */
import { toPlatformError } from "../errors";
import type { Jobs, Order, Outcome, Report } from "./protocol";

/** This is the worker's side of `jobRunner`. A failure without a code of its own gets the given one. */
export function serveJobs(jobs: Jobs, failureCode: string): void {
  const running = new Map<number, AbortController>();
  self.onmessage = async ({ data }: MessageEvent<Order>) => {
    // A job that has ended is gone from the map, so a late cancel does nothing.
    if ("cancelled" in data) return running.get(data.id)?.abort();
    const { id, name, input } = data;
    const abort = new AbortController();
    running.set(id, abort);
    const report = (outcome: Outcome, transfer: Transferable[] = []) =>
      self.postMessage({ id, ...outcome }, { transfer });
    try {
      const result = await jobs[name]?.(input as never, (progress) => report({ progress }), abort.signal);
      // A bare ArrayBuffer is moved; one inside an object is copied.
      report({ result }, result instanceof ArrayBuffer ? [result] : []);
    } catch (error) {
      const { code, message } = toPlatformError(error, failureCode);
      report({ failure: { code, message } });
    } finally {
      running.delete(id);
    }
  };
  // Sent last, because orders may follow at once.
  self.postMessage({ ready: true } satisfies Report);
}
