/*
 * Chosen once at load: Node keeps files in memory, browsers in OPFS.
 */
import { isNode } from "../runtime";
import { memoryDisk } from "./memoryDisk";
import { opfsDisk } from "./opfsDisk";

export const disk = isNode ? memoryDisk : opfsDisk;
