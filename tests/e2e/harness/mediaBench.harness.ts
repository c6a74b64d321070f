export * from "../../../bench/media/measure";
export { createGroup, isReady } from "./messaging.harness";
