export * from "../../../bench/backup/measure";
export * from "./messaging.harness";
