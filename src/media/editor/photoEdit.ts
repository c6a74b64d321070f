import type { EditDoc } from "./document/editDoc";

/** What it takes to open an edit again. Whoever holds it owns the working copy. */
export interface PhotoEdit {
  /** The file that the user picked, which is never deleted. */
  originalPath: string;
  /** The working copy. */
  sourcePath: string;
  doc: EditDoc;
}

export interface PhotoEditTarget {
  srcPath: string;
  edit?: PhotoEdit;
}

export type PhotoEditResult =
  | { kind: "reverted"; originalPath: string }
  | { kind: "edited"; path: string; width: number; height: number; edit: PhotoEdit };
