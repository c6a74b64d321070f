/*
 * Launches the app on import and re-exports the benchmarks' fill functions beside it.
 */
import { launchApp } from "../../../src/shell/entry";

export { fillHistory } from "../../../bench/app/fillHistory";
export { fillPhotos } from "../../../bench/app/fillPhotos";

launchApp();

export { fillStreaks } from "../../../bench/app/fillStreaks";
