/** Marks, embeddings, overrides and isolates. */
const DIRECTION_CONTROLS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

/**
 * A name that changes the direction of writing turns around what stands beside it: "invoice_exe.pdf" may be an .exe, and
 * a warning about its author may read as its opposite.
 */
export const withoutDirectionControls = (name: string): string => name.replace(DIRECTION_CONTROLS, "");
