import type { WithPts } from "../../wire/method";

type PtsSink = (pts: string) => void;

let sink: PtsSink | null = null;

export function setPtsSink(next: PtsSink | null): void {
  sink = next;
}

/** Tells the updates service where the server's log stands. Its failure is not the caller's. */
export function reportPts(pts: string | null | undefined): void {
  if (!pts) return;
  try {
    sink?.(pts);
  } catch (error) {
    console.warn("[updates] не удалось обработать pts из ответа:", error);
  }
}

/** Awaits a call that changes something, reports its `pts` and gives the answer's body. */
export async function mutation<Answer extends WithPts>(call: Promise<{ data: Answer }>): Promise<Answer> {
  const { data } = await call;
  reportPts(data?.pts);
  return data;
}

/** For a change whose answer holds nothing but the new position of the update log. */
export async function change(call: Promise<{ data: WithPts }>): Promise<void> {
  await mutation(call);
}
