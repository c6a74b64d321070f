// This folder serves the built-in map: a light and a dark style, and vector tiles that are cut on demand from
// the world's coasts, borders, waters and towns.
import { MAP_TOKEN_HEADER } from "../../src/wire/location";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { type Exchange, send, sendJson } from "../http/exchange";
import { isValidResourceToken } from "./resourceTokens";
import { MAX_TILE_ZOOM, mapStyle } from "./styles";

export const MAPS_PATH = "/maps/";

const TILE_FILE = /^tiles\/(\d{1,2})\/(\d{1,7})\/(\d{1,7})\.pbf$/;
const TILE_HEADERS = {
  "content-type": "application/vnd.mapbox-vector-tile",
  "cache-control": "private, max-age=86400",
};

/**
 * One setting alone serves both looks. A built-in style cannot stand beside an outside one, because the app
 * then sends its token nowhere.
 */
export function mapStyleAddresses({ mapStyles: { light, dark } }: Backend, origin: string) {
  const outside = light || dark;
  if (outside) return { mapStyleUrl: outside, mapStyleDarkUrl: dark || outside };
  return {
    mapStyleUrl: `${origin}${MAPS_PATH}light.json`,
    mapStyleDarkUrl: `${origin}${MAPS_PATH}dark.json`,
  };
}

export async function serveMap(backend: Backend, { request, response, url }: Exchange): Promise<void> {
  const token = String(request.headers[MAP_TOKEN_HEADER.toLowerCase()]);
  if (!isValidResourceToken(backend, "tiles", token)) refuse("UNAUTHORIZED");

  const file = url.pathname.slice(MAPS_PATH.length);
  if (file === "light.json" || file === "dark.json") {
    const tiles = `${url.origin}${MAPS_PATH}tiles/{z}/{x}/{y}.pbf`;
    backend.tileCutter.warmUp();
    return sendJson(response, 200, mapStyle(file === "dark.json" ? "dark" : "light", tiles));
  }

  const [z = 0, x = 0, y = 0] = (TILE_FILE.exec(file) ?? refuse("NOT_FOUND")).slice(1).map(Number);
  if (z > MAX_TILE_ZOOM || x >= 2 ** z || y >= 2 ** z) refuse("NOT_FOUND");
  send(response, 200, await backend.tileCutter.cut({ z, x, y }), TILE_HEADERS);
}
