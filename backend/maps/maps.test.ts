/*
 * Fetches the built-in map over HTTP, with a token for the "tiles" scope that is issued to a new
 * account before each test. The tests cover who is let in, which addresses exist, and whether the
 * tiles show land and towns where they should.
 */
import { beforeEach, expect, it } from "vitest";
import { backendPerTest, signUp } from "../../tests/support/wireClient";
import { DAY_MS } from "../core/time";

const backend = backendPerTest();
let token: string;

beforeEach(async () => {
  const alice = await signUp(backend, "alice");
  ({ token } = await alice.call("account.getResourceToken", { scope: "tiles" }));
});

const get = (file: string, given = token) =>
  fetch(`${backend.origin}/maps/${file}`, { headers: { "x-resource-token": given, connection: "close" } });

it("asks for a token that it has issued, also after a restart, and only while that is valid", async () => {
  // A token begins with its end in milliseconds. A leading 9 moves that end far ahead, but the
  // signature still belongs to the old one.
  const prolonged = token.replace(/^\d/, "9");
  for (const wrong of ["", "nonsense", prolonged])
    expect((await get("tiles/0/0/0.pbf", wrong)).status).toBe(401);
  await backend.restart();
  expect((await get("dark.json")).status).toBe(200);
  await backend.shiftClock(7 * DAY_MS);
  expect((await get("dark.json")).status).toBe(401);
});

it("has no tile outside the world", async () => {
  // Zoom 2 has four columns and rows, 0 to 3, so 4 lies outside. The minus sign fails the address
  // pattern, and 40 exceeds the deepest zoom.
  for (const file of [
    "tiles/2/4/0.pbf",
    "tiles/2/0/4.pbf",
    "tiles/2/-1/0.pbf",
    "tiles/40/0/0.pbf",
    "other.json",
  ]) {
    expect((await get(file)).status, file).toBe(404);
  }
});

it("has towns on land, and no land in the seas at the latitudes where coasts cross the date line", async () => {
  async function tileAt(lat: number, lon: number): Promise<string> {
    // Berlin's longitude gives 0.5372 * 512 = 275.06, so column 275.
    const x = Math.floor((lon / 360 + 0.5) * 2 ** 9);
    const y = Math.floor((0.5 - Math.atanh(Math.sin((lat * Math.PI) / 180)) / (2 * Math.PI)) * 2 ** 9);
    return (await get(`tiles/9/${x}/${y}.pbf`)).text();
  }
  expect(await tileAt(52.52, 13.405)).toMatch(/land.*Berlin/s);
  const land = { chukotka: [66.5, -178], siberia: [66.5, 178], antarctica: [-80, 60] } as const;
  for (const [name, [lat, lon]] of Object.entries(land))
    expect(await tileAt(lat, lon), name).toContain("land");
  const seas = { norwegian: [67, 0], arctic: [71.2, 5], atlantic: [-16.5, -20] } as const;
  for (const [name, [lat, lon]] of Object.entries(seas))
    expect(await tileAt(lat, lon), name).not.toContain("land");
});
