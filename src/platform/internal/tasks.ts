/*
 * Keeps background tasks by name and runs one on request, passing its failure on to the caller.
 */
import { PlatformError } from "../nativeModule";

export const tasks = new Map<string, (data: unknown) => Promise<void>>();

export async function runTask(name: string, data: unknown): Promise<void> {
  const task = tasks.get(name);
  if (!task) throw new PlatformError("TASK_UNKNOWN", `no background task is called "${name}"`);
  await task(data);
}
