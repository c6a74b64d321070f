/** What tests have made go wrong with the phone's storage. */
export const storageFaults: {
  keyValue: Error | null;
  credentialsLocked: boolean;
  /** By the name of the function of files.ts. */
  files: Map<string, Error>;
} = { keyValue: null, credentialsLocked: false, files: new Map() };
