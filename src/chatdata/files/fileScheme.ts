/** Pickers answer with addresses; everything that is stored or queued is a path. */
export function stripFileScheme(uri: string): string {
  return uri.replace(/^file:\/\//, "");
}
