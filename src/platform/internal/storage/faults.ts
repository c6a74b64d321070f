/** What tests have made go wrong with the phone's storage. */
export const storageFaults: {
  keyValue: Error | null;
  databaseFull: boolean;
  credentialsLocked: boolean;
  /** By the name of the function of files.ts. */
  files: Map<string, Error>;
} = { keyValue: null, databaseFull: false, credentialsLocked: false, files: new Map() };
