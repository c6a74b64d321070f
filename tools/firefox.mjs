/*
 * Sets up and builds the pages, which the Firefox run needs.
 */
import { buildPages, runInFirefox } from "./lib/browser.mjs";
import { setUp } from "./lib/setUp.mjs";

await setUp();
await buildPages();
await runInFirefox();
