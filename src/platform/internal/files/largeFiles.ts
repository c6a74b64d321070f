import { uuid } from "../../random";
import { jobRunner } from "../workers/jobRunner";
import { disk } from "./access";
import { fileJobs } from "./fileJobs";
import { cacheDir, resolvePath } from "./paths";

/** A file lies here until it is complete. What a killed browser leaves here is deleted at the next start. */
export const unfinishedDir = `${cacheDir}/unfinished`;

export const runFileJob = jobRunner(
  () => new Worker(new URL("./worker.ts", import.meta.url), { type: "module" }),
  fileJobs,
);

/** The blob only points to the file, so handing it to a worker costs nothing. */
export async function blobAt(path: string): Promise<Blob> {
  return (await disk.read(resolvePath(path))).blob();
}

/** The target gets all that `make` writes, or stays as it was. */
export async function makeFile<T>(target: string, make: (unfinished: string) => Promise<T>): Promise<T> {
  const path = resolvePath(target);
  const unfinished = `${unfinishedDir}/${uuid()}`;
  try {
    const result = await make(unfinished);
    await disk.move(unfinished, path);
    return result;
  } catch (error) {
    if (await disk.stat(unfinished)) await disk.remove(unfinished);
    throw error;
  }
}

export function saveBlob(from: Blob, target: string): Promise<void> {
  return makeFile(target, (to) => runFileJob("copy", { from, to }));
}
