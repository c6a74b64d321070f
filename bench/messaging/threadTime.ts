import type { Page } from "@playwright/test";

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** The thread's own time, in microseconds. */
  tdur?: number;
  args?: { name?: string };
}

/**
 * Traces until the result is called, which gives the processor time of every task, in milliseconds, by the
 * name of its thread. Unlike the clock, that does not count the time in which other programs had the core.
 */
export async function traceTasks(page: Page): Promise<() => Promise<Map<string, number[]>>> {
  const session = await page.context().newCDPSession(page);
  const events: TraceEvent[] = [];
  session.on("Tracing.dataCollected", ({ value }) => {
    for (const event of value) events.push(event as unknown as TraceEvent);
  });
  await session.send("Tracing.start", {
    traceConfig: { includedCategories: ["disabled-by-default-devtools.timeline"], excludedCategories: ["*"] },
  });

  return async () => {
    const complete = new Promise((resolve) => session.once("Tracing.tracingComplete", resolve));
    await session.send("Tracing.end");
    await complete;

    const threadOf = ({ pid, tid }: TraceEvent) => `${pid}:${tid}`;
    const naming = events.filter(({ name }) => name === "thread_name");
    const names = new Map(naming.map((event) => [threadOf(event), event.args?.name]));
    const tasks = new Map<string, number[]>();
    for (const event of events) {
      const thread = names.get(threadOf(event));
      if (event.name !== "RunTask" || !thread || event.tdur === undefined) continue;
      const times = tasks.get(thread) ?? [];
      times.push(event.tdur / 1000);
      tasks.set(thread, times);
    }
    return tasks;
  };
}
