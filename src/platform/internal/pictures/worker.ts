/*
 * Offers the picture jobs to callers through `serveJobs`.
 */
import { serveJobs } from "../workers/serveJobs";
import { pictureJobs } from "./pictureJobs";

serveJobs(pictureJobs, "CANVAS");
