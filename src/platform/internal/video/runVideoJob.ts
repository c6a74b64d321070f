import { jobRunner } from "../workers/jobRunner";
import { scriptedJobs } from "./scriptedJobs";

/** The coding library is large, and only this worker loads it. */
export const runVideoJob = jobRunner(
  () => new Worker(new URL("./worker.ts", import.meta.url), { type: "module" }),
  scriptedJobs,
  { mayHang: true },
);
