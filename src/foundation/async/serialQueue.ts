export { createSerialQueue, type SerialQueue } from "../../platform/serialQueue";
