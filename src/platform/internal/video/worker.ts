/*
 * Serves the video jobs from a worker, with "BAD_VIDEO" for uncoded failures.
 */
import { serveJobs } from "../workers/serveJobs";
import { videoJobs } from "./videoJobs";

serveJobs(videoJobs, "BAD_VIDEO");
