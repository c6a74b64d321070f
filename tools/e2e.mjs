/*
 * Sets up, then runs the e2e project with the command's arguments.
 */
import { runInBrowser } from "./lib/browser.mjs";
import { setUp } from "./lib/setUp.mjs";

await setUp();
await runInBrowser("e2e", process.argv.slice(2));
