export { measureHistory } from "../../../bench/history/measure";
export { killWhileWriting, tracesOf } from "../../support/interruptedBatch";
export * from "../../support/interruptedDeletion";
