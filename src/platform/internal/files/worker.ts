/*
 * Starts serving the file jobs as soon as it is loaded.
 */
import { serveJobs } from "../workers/serveJobs";
import { fileJobs } from "./fileJobs";

serveJobs(fileJobs, "EIO");
