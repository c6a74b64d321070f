/*
 * Checks which way round boxAround goes: 179 and -179 span 358 degrees plainly but 2 eastward,
 * whereas -100, 0 and 100 span 200 against 260.
 */
import { expect, it } from "vitest";
import { boxAround } from "./coordinates";

it.each([
  ["across Greenwich", [13, -74], [-74, 13]],
  ["across the date line", [-179, 179], [179, 181]],
  ["over three continents", [-100, 0, 100], [-100, 100]],
])("draws the narrower box around places %s", (_, lons, [west, east]) => {
  const [southWest, northEast] = boxAround(lons.map((lon) => ({ lat: 10, lon })));
  expect([...southWest, ...northEast]).toEqual([west, 10, east, 10]);
});
