/** On a tablet a form stays about as wide as on a large phone. */
export const FORM_COLUMN = { width: "100%", maxWidth: 460, alignSelf: "center" } as const;
