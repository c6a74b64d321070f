/** Build values that a test has set; `undefined` hides one that the build has. */
export const buildOverrides = new Map<string, string | undefined>();
