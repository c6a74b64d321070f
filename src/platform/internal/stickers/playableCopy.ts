type Document = Record<string, unknown>;

/** Compositions, solids, anchors and shapes. Layers of pictures, text, sound and data name files to fetch. */
const DRAWN_LAYER_TYPES: unknown[] = [0, 1, 3, 4];

const isDocument = (value: unknown): value is Document => typeof value === "object" && value !== null;
const documentsIn = (list: unknown) => (Array.isArray(list) ? list.filter(isDocument) : []);
const drawnLayersOf = ({ layers }: Document) =>
  documentsIn(layers).filter(({ ty }) => DRAWN_LAYER_TYPES.includes(ty));

/**
 * The player writes into the document that it is given, and fetches the pictures, fonts and further segments
 * that one names. This copy has shapes only. Throws for a document in which nothing is left to draw.
 */
export function playableCopy(animation: object): Document {
  const source: Document = { ...animation };
  const { v, fr, ip, op, w, h } = source;
  const layers = drawnLayersOf(source);
  const hasExtent = [fr, w, h, Number(op) - Number(ip)].every(
    (value) => typeof value === "number" && value > 0,
  );
  if (typeof v !== "string" || !hasExtent || layers.length === 0)
    throw new Error("It holds nothing to draw.");

  const assets = documentsIn(source.assets)
    .filter((asset) => Array.isArray(asset.layers))
    .map((composition) => ({ id: composition.id, layers: drawnLayersOf(composition) }));
  return structuredClone({ v, fr, ip, op, w, h, layers, assets });
}
