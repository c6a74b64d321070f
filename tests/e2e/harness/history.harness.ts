export { measureHistory } from "../../../bench/history/measure";
export { killWhileWriting, tracesOf } from "../../support/interruptedBatch";
