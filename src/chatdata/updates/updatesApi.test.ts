/*
 * Checks the query that a position turns into, with the page size as the default limit.
 */
import { expect, it } from "vitest";
import { testPlatform } from "../../platform/testing";
import { updatesApi } from "./updatesApi";

it.each([
  [null, "?limit=100"],
  ["57", "?pts=57&limit=100"],
])("asks for the updates after %s", async (pts, query) => {
  const page = { type: "updates.differenceEmpty", state: { pts: "57" } };
  // Any other query gets a 404, so a stray or missing parameter fails the test.
  testPlatform.http.answer(({ url }) =>
    url.endsWith(`/api/updates.getDifference${query}`) ? { status: 200, data: page } : { status: 404 },
  );
  expect(await updatesApi.getDifference(pts)).toEqual(page);
});
