/*
 * Creates, changes and removes the text objects of an edit document, and never mutates the
 * document itself. A new object is built apart from it and enters through `commitText`, which
 * hands on to `removeObject` or `updateObject` where the text is blank or already stored. When
 * nothing changes, these return the very document they were given, so a comparison by reference is
 * enough to tell.
 */
import { PALETTE } from "../document/colors";
import { type EditDoc, hasValues, type TextObject, type TextTool } from "../document/editDoc";
import type { Point } from "../document/geometry";
import { DEFAULT_LIMITS } from "../ink/inkLayers";
import { DEFAULT_TEXT_FONT } from "./fonts";

export const TEXT_SIZE_MIN = 16;
export const TEXT_SIZE_MAX = 100;
const TEXT_SIZE_DEFAULT = 40;
export const TEXT_MAX_LENGTH = 1000;

export const DEFAULT_TEXT_TOOL: TextTool = {
  font: DEFAULT_TEXT_FONT,
  color: PALETTE[0].hex,
  style: "outline",
  align: "center",
  size: TEXT_SIZE_DEFAULT,
};

/**
 * One above the highest number in use: o1 and o7 give o8. Ids of another form count as 0, and the
 * extra 0 makes an empty list give o1. The number of a deleted last object is handed out again.
 */
export function newObjectId(objects: readonly Pick<TextObject, "id">[]): string {
  const numbers = objects.map(({ id }) => Number(/^o(\d+)$/.exec(id)?.[1] ?? 0));
  return `o${Math.max(0, ...numbers) + 1}`;
}

/** The object stays outside the document until `commitText`. */
export function createTextObject(
  doc: EditDoc,
  tool: TextTool,
  { x, y }: Point,
  rotation: number,
): TextObject {
  return {
    kind: "text",
    id: newObjectId(doc.objects),
    text: "",
    ...toolOf(tool),
    transform: { cx: x, cy: y, scale: 1, rotation },
    inkBelow: doc.layers.length,
  };
}

/** Adds or replaces the object. A blank text deletes it. */
export function commitText(doc: EditDoc, object: TextObject, limits = DEFAULT_LIMITS): EditDoc {
  if (isBlankText(object.text)) return removeObject(doc, object.id);
  // Replacing comes before the limit is checked, so a stored text can still be edited in a full
  // document.
  if (objectById(doc, object.id)) {
    return updateObject(doc, object.id, (stored) => (looksTheSame(stored, object) ? stored : object));
  }
  return canAddObject(doc, limits) ? { ...doc, objects: [...doc.objects, object] } : doc;
}

/**
 * `inkBelow` is not compared, so a difference in that alone keeps the stored object.
 */
function looksTheSame(a: TextObject, b: TextObject): boolean {
  return a.text === b.text && hasValues(a, toolOf(b)) && hasValues(a.transform, b.transform);
}

export function updateObject(doc: EditDoc, id: string, change: (object: TextObject) => TextObject): EditDoc {
  const object = objectById(doc, id);
  if (!object) return doc;
  const changed = change(object);
  return changed === object
    ? doc
    : { ...doc, objects: doc.objects.with(doc.objects.indexOf(object), changed) };
}

export function removeObject(doc: EditDoc, id: string): EditDoc {
  return objectById(doc, id) ? { ...doc, objects: doc.objects.filter((object) => object.id !== id) } : doc;
}

export function applyTool(object: TextObject, patch: Partial<TextTool>): TextObject {
  return hasValues(object, patch) ? object : { ...object, ...patch };
}

export function toolOf({ font, color, style, align, size }: TextTool): TextTool {
  return { font, color, style, align, size };
}

/**
 * A null id matches nothing, so the result of a hit test can be passed in directly.
 */
export function objectById(doc: EditDoc, id: string | null): TextObject | null {
  return doc.objects.find((object) => object.id === id) ?? null;
}

export function canAddObject(doc: EditDoc, limits = DEFAULT_LIMITS): boolean {
  return doc.objects.length < limits.maxObjects;
}

export const isBlankText = (text: string) => text.trim() === "";

/**
 * Counts code points, not UTF-16 units, so the cut never splits a surrogate pair.
 */
export const clampText = (text: string) => [...text].slice(0, TEXT_MAX_LENGTH).join("");

export const docFonts = (doc: EditDoc) => [...new Set(doc.objects.map(({ font }) => font))];
