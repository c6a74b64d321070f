import { tasks } from "./internal/tasks";
import { PlatformError } from "./nativeModule";

/** Names work that the device may start without a screen. A name can be given once. */
export function registerBackgroundTask(name: string, run: (data: unknown) => Promise<void>): void {
  if (tasks.has(name))
    throw new PlatformError("TASK_EXISTS", `a background task is already called "${name}"`);
  tasks.set(name, run);
}
