import type { EditDoc, InkLayer, TextObject } from "./editDoc";
import { clampNum } from "./geometry";

/** A run of layers with no text between them. It is drawn apart, so that its erasers reach only its ink. */
export interface InkGroup {
  kind: "ink";
  layers: readonly InkLayer[];
  /** An eraser also clears the ink that lies under an earlier text. */
  laterErasers: readonly InkLayer[];
}

export type StackItem = InkGroup | { kind: "object"; object: TextObject };

/** What lies over the photo, from the back to the front. */
export function renderStack({ layers, objects }: Pick<EditDoc, "layers" | "objects">): StackItem[] {
  const placeOf = (object: TextObject) => clampNum(Math.floor(object.inkBelow), 0, layers.length);
  const items: StackItem[] = [];
  let cursor = 0;

  function addInkUpTo(place: number): void {
    const run = layers.slice(cursor, place);
    cursor = place;
    if (run.every((layer) => layer.kind === "erase")) return;
    const laterErasers = layers.slice(place).filter((layer) => layer.kind === "erase");
    items.push({ kind: "ink", layers: run, laterErasers });
  }

  for (const object of objects.toSorted((a, b) => placeOf(a) - placeOf(b))) {
    addInkUpTo(placeOf(object));
    items.push({ kind: "object", object });
  }
  addInkUpTo(layers.length);
  return items;
}
