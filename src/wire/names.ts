/** Marks, embeddings, overrides and isolates. */
const DIRECTION_CONTROLS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
/** Blanks in a row push what follows to the next line, also with invisible characters between them. */
const BLANKS =
  /[\s\p{Cc}\u2800\u115f\u1160\u3164\uffa0](?:\p{Default_Ignorable_Code_Point}*[\s\p{Cc}\u2800\u115f\u1160\u3164\uffa0])+/gu;
/** A single blank of another kind stays: it may be what holds a number together. */
const LINE_BREAKS = /[\p{Cc}\u2028\u2029]/gu;

/**
 * A name that changes the direction of writing turns around what stands beside it: "invoice_exe.pdf" may be an .exe, and
 * a warning about its author may read as its opposite. One of two lines passes for a name and a message of the system.
 */
export const plainName = (name: string): string =>
  name.replace(DIRECTION_CONTROLS, "").replace(BLANKS, " ").replace(LINE_BREAKS, " ");
