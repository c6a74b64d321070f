import { isAlive, onKill } from "../lifetime";
import { profile } from "../profile";
import type { Answer, Channel, Request } from "./protocol";

/** Requests that are made together cross in one message, and so do their answers. */
export function workerChannel(): Channel {
  let worker: Worker | undefined;
  let unsent: Request[] = [];
  /** Answers come in the order of the requests, so they need no ids. */
  const waiting: ((answer: Answer) => void)[] = [];

  function startWorker(): Worker {
    const started = new Worker(new URL("./worker.ts", import.meta.url), { type: "module", name: profile });
    started.onmessage = ({ data: answers }: MessageEvent<Answer[]>) => {
      const settlers = waiting.splice(0, answers.length);
      answers.forEach((answer, index) => settlers[index]?.(answer));
    };
    // The worker catches its own failures, so this one could not be loaded. The next request tries again.
    started.onerror = () => {
      started.terminate();
      worker = undefined;
      unsent = [];
      const failure = { code: "SQLITE_CANTOPEN", message: "the database worker did not start" };
      for (const settle of waiting.splice(0)) settle({ failure });
    };
    onKill(() => started.terminate());
    return started;
  }

  function flush(): void {
    if (!isAlive() || unsent.length === 0) return;
    worker ??= startWorker();
    worker.postMessage(unsent);
    unsent = [];
  }

  return (request) =>
    new Promise((settle) => {
      waiting.push(settle);
      unsent.push(request);
      // Nobody waits for a posted statement, so it crosses with the next, at the latest with the end of its transaction.
      if (request.kind !== "execute" || request.role !== "posted") queueMicrotask(flush);
    });
}
