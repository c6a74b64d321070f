// This is the thread that cuts the tiles. Node runs it as it stands, so it and what it imports are plain JavaScript.
import { parentPort } from "node:worker_threads";
import { GeoJSONVT } from "@maplibre/geojson-vt";
import { fromGeojsonVt } from "@maplibre/vt-pbf";
import { readShapes, readTowns } from "./world.mjs";

const EXTENT = 4096;
const TOWNS_PER_TILE = 40;
/** The shapes keep all their detail from this zoom on. */
const FULL_DETAIL_ZOOM = 14;

const shapeIndexes = Object.entries(readShapes()).map(([name, features]) => [
  name,
  new GeoJSONVT({ type: "FeatureCollection", features }, { extent: EXTENT, maxZoom: FULL_DETAIL_ZOOM }),
]);
const towns = readTowns();

function largestTowns({ z, x, y }) {
  const scale = 2 ** z;
  const features = [];
  for (const town of towns) {
    const across = town.x * scale - x;
    const down = town.y * scale - y;
    if (across < 0 || across >= 1 || down < 0 || down >= 1) continue;
    const geometry = [[Math.floor(across * EXTENT), Math.floor(down * EXTENT)]];
    features.push({ type: 1, geometry, tags: { name: town.name, population: town.population } });
    if (features.length === TOWNS_PER_TILE) break;
  }
  return { features };
}

function cutTile({ z, x, y }) {
  const shapes = shapeIndexes.map(([name, index]) => [name, index.getTile(z, x, y)]);
  const layers = [...shapes, ["towns", largestTowns({ z, x, y })]].filter(
    ([, tile]) => tile?.features.length,
  );
  return fromGeojsonVt(Object.fromEntries(layers), { version: 2, extent: EXTENT });
}

parentPort.on("message", (address) => parentPort.postMessage(cutTile(address)));
