/** A missing `window` would not tell: component tests run in Node with one. */
export const isNode = typeof process !== "undefined" && process.versions?.node !== undefined;
