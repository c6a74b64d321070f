/** Deeper tiles would hold nothing new; the map enlarges these. */
export const MAX_TILE_ZOOM = 12;

/** Beyond this zoom the data are a nearly empty surface, so the app starts no deeper. */
const DETAIL_ZOOM = 9;

const ATTRIBUTION = "Natural Earth · GeoNames (CC BY)";

/**
 * The keys are the looks that `mapStyle` accepts. Water colours the sea, lakes and rivers alike,
 * and land is also the halo around names.
 */
const PALETTES = {
  light: { water: "#AAD3EC", land: "#F1EFE6", border: "#A99BB4", town: "#8A8577", name: "#3B3A36" },
  dark: { water: "#101D2D", land: "#2A3038", border: "#6F6A85", town: "#98A1AD", name: "#DDE2E8" },
};

/**
 * A step takes effect at its threshold: with sizes 11, 12, 13 and 15, a place of 19,999 people
 * gets 11, one of 20,000 gets 12 and one of 250,000 gets 13.
 */
const byPopulation = (village: number, town: number, city: number, metropolis: number) => [
  "step",
  ["get", "population"],
  village,
  20_000,
  town,
  200_000,
  city,
  1_000_000,
  metropolis,
];

/**
 * The width grows evenly between zoom 2 and 10 and stays constant outside them. Rivers, from 0.4
 * to 2.5, are 1.45 wide at zoom 6.
 */
const widening = (far: number, near: number) => ["interpolate", ["linear"], ["zoom"], 2, far, 10, near];

/**
 * The source layer must be a name under which the tile worker files its features, or the layer
 * draws nothing.
 */
function layer(id: string, type: string, sourceLayer: string, paint: object, rest: object = {}) {
  return { id, type, source: "world", "source-layer": sourceLayer, paint, ...rest };
}

/** The style names no `glyphs`, so the map letters with the browser's fonts and fetches none. */
export function mapStyle(look: keyof typeof PALETTES, tiles: string) {
  const { water, land, border, town, name } = PALETTES[look];
  const rounded = { layout: { "line-join": "round", "line-cap": "round" } };
  // Names with a lower sort key are placed first, so the negated population lets the larger town
  // keep its name where two collide.
  const lettering = {
    "text-field": ["get", "name"],
    "text-font": ["Roboto Variable", "sans-serif"],
    "text-size": byPopulation(11, 12, 13, 15),
    "text-anchor": "top",
    "text-offset": [0, 0.35],
    "text-padding": 5,
    "symbol-sort-key": ["-", 0, ["get", "population"]],
  };
  // Layers are painted in the order listed: lakes must follow land to be seen, and names come last
  // so that nothing covers them.
  return {
    version: 8,
    name: `Zuna ${look}`,
    metadata: { detailZoom: DETAIL_ZOOM },
    sources: { world: { type: "vector", tiles: [tiles], maxzoom: MAX_TILE_ZOOM, attribution: ATTRIBUTION } },
    layers: [
      { id: "sea", type: "background", paint: { "background-color": water } },
      layer("land", "fill", "land", { "fill-color": land }),
      layer("lakes", "fill", "lakes", { "fill-color": water }),
      layer("rivers", "line", "rivers", { "line-color": water, "line-width": widening(0.4, 2.5) }, rounded),
      layer(
        "borders",
        "line",
        "borders",
        { "line-color": border, "line-width": widening(0.5, 1.5) },
        rounded,
      ),
      layer(
        "towns",
        "circle",
        "towns",
        { "circle-color": town, "circle-radius": byPopulation(1.5, 2, 2.5, 3) },
        { minzoom: 4 },
      ),
      layer(
        "names",
        "symbol",
        "towns",
        { "text-color": name, "text-halo-color": land, "text-halo-width": 1.2 },
        { layout: lettering },
      ),
    ],
  };
}
