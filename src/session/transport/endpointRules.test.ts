/*
 * Checks which origins `buildCandidates` lets through, since a call to any of them may carry the
 * access token.
 */
import { describe, expect, it } from "vitest";
import { buildCandidates } from "./endpointRules";

describe("the origins that may get the token", () => {
  it("are the primary, the server's and the build's, each once", () => {
    // The first entry needs trimming, lower case and its slash removed; the second equals the
    // primary and is dropped without counting as rejected.
    const serverList = [" HTTPS://B.zuna.test:8443/ ", "https://api.zuna.test"];
    expect(buildCandidates("https://api.zuna.test/", serverList, ["https://x.c.zuna.test"])).toEqual({
      candidates: ["https://api.zuna.test", "https://b.zuna.test:8443", "https://x.c.zuna.test"],
      rejected: [],
    });
  });

  // In the last three rows the primary has no apex, so nothing can join it; in the others the
  // entry fails on its scheme, shape or suffix.
  it.each([
    ["https://api.zuna.test", "http://b.zuna.test"],
    ["https://api.zuna.test", "https://zuna.test"],
    ["https://api.zuna.test", "https://evilzuna.test"],
    ["https://api.zuna.test", "https://b.zuna.test.evil.test"],
    ["https://api.zuna.test", "https://evil.test/.zuna.test"],
    ["https://zuna.test", "https://b.zuna.test"],
    ["https://10.0.0.1", "https://11.0.0.1"],
    ["http://localhost:8080", "https://b.zuna.test"],
  ])("beside %s do not include %s", (primary, entry) => {
    expect(buildCandidates(primary, [entry], [])).toEqual({ candidates: [primary], rejected: [entry] });
  });
});
