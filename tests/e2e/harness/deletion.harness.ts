export * from "../../../bench/deletion/measure";
export * from "./messaging.harness";
