// The editor never changes pixels while the user works. All that was done to a photo is this one
// immutable record; the stages and the export only draw it.
import type { AspectId } from "./aspects";
import type { Size } from "./geometry";

/**
 * Ink and texts lie in source pixels, those of the working copy, so they stay on their spot of the photo
 * whatever the crop does. An operation that changes no layer or no object keeps that very array.
 */
export interface EditDoc {
  v: 1;
  source: Size;
  crop: EditCrop;
  layers: readonly InkLayer[];
  objects: readonly TextObject[];
}

/** An upright rectangle of the view frame: the photo around its centre, turned, mirrored and tilted. */
export interface EditCrop {
  cx: number;
  cy: number;
  w: number;
  h: number;
  aspect: AspectId;
  /** Degrees, clockwise. */
  straighten: number;
  /** From 0 to 3, counter-clockwise. */
  quarterTurns: number;
  flipH: boolean;
}

export type InkTool = "pen" | "arrow" | "marker" | "neon" | "blur";

/** The points are a flat list: x0, y0, x1, y1 and so on. */
export type InkLayer =
  | { kind: "stroke"; tool: InkTool; color: string; size: number; points: readonly number[] }
  | { kind: "erase"; size: number; points: readonly number[] };

export type TextStyle = "plain" | "outline" | "plate";
export type TextAlign = "left" | "center" | "right";

export interface TextTool {
  font: string;
  color: string;
  style: TextStyle;
  align: TextAlign;
  size: number;
}

export interface ObjectTransform {
  cx: number;
  cy: number;
  scale: number;
  /** Radians. */
  rotation: number;
}

export interface TextObject extends TextTool {
  kind: "text";
  id: string;
  text: string;
  transform: ObjectTransform;
  /** The text lies above this many ink layers, and below all later ones. */
  inkBelow: number;
}

export type DocChange = (doc: EditDoc) => EditDoc;

/** A crop that differs from the whole photo by no more than this is no edit. */
const EDIT_TOLERANCE_PX = 0.5;

export function createDoc(width: number, height: number): EditDoc {
  return {
    v: 1,
    source: { width, height },
    crop: { cx: 0, cy: 0, w: width, h: height, aspect: "free", straighten: 0, quarterTurns: 0, flipH: false },
    layers: [],
    objects: [],
  };
}

export function isEdited({ source, crop, layers, objects }: EditDoc): boolean {
  const cropChanges = [crop.cx, crop.cy, crop.w - source.width, crop.h - source.height];
  return (
    objects.length > 0 ||
    layers.length > 0 ||
    crop.straighten !== 0 ||
    crop.quarterTurns !== 0 ||
    crop.flipH ||
    cropChanges.some((change) => Math.abs(change) > EDIT_TOLERANCE_PX)
  );
}

/** Whether the one record holds every value of the other. */
export function hasValues<Fields extends object>(record: Fields, values: Partial<Fields>): boolean {
  return Object.entries(values).every(([name, value]) => Reflect.get(record, name) === value);
}

const sameList = (a: readonly unknown[], b: readonly unknown[]) => a === b || a.length + b.length === 0;

/** Layers and objects are compared as arrays, never by their contents. */
export function sameDoc(a: EditDoc, b: EditDoc): boolean {
  return (
    sameList(a.layers, b.layers) &&
    sameList(a.objects, b.objects) &&
    hasValues(a.source, b.source) &&
    hasValues(a.crop, b.crop)
  );
}
