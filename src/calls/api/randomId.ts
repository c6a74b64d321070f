import { uuid } from "../../platform/random";

/** The id by which the server recognises a request that reaches it twice. */
export const newRandomId = (): string => uuid();
