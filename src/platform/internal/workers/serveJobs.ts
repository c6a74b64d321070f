import { toPlatformError } from "../errors";
import type { Jobs, Order, Outcome } from "./protocol";

/** This is the worker's side of `jobRunner`. A failure without a code of its own gets the given one. */
export function serveJobs(jobs: Jobs, failureCode: string): void {
  self.onmessage = async ({ data: { id, name, input } }: MessageEvent<Order>) => {
    const report = (outcome: Outcome, transfer: Transferable[] = []) =>
      self.postMessage({ id, ...outcome }, { transfer });
    try {
      const result = await jobs[name]?.(input as never, (progress) => report({ progress }));
      report({ result }, result instanceof ArrayBuffer ? [result] : []);
    } catch (error) {
      const { code, message } = toPlatformError(error, failureCode);
      report({ failure: { code, message } });
    }
  };
}
