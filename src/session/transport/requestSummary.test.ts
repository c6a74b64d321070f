/*
 * Checks, through summarizeParams alone, which parts of a request's params and body reach the log
 * text: blanked secrets, shortened long or deep values, and nothing at all for sign-in paths.
 */
import { expect, it } from "vitest";
import { summarizeParams } from "./requestSummary";

// In the last row `c` and `e` both sit at depth 3, the limit, so `{d:1}` becomes `{…}` and `[1]`
// is the list's length, not its element.
it.each([
  [
    "PINs in any letter case",
    { pin: "1", CurrentPIN: "2", newPin: "3" },
    "{pin:***,CurrentPIN:***,newPin:***}",
  ],
  ["secrets at any depth", { backup: [{ proof: "p", iv: "i" }] }, "{backup:[{proof:***,iv:***}]}"],
  ["names that contain a secret's", { phoneNumber: "+7", authHash: "h" }, "{phoneNumber:***,authHash:***}"],
  [
    "no harmless look-alike",
    { pinned: true, typing: 1, publicKey: "k" },
    '{pinned:true,typing:1,publicKey:"k"}',
  ],
  ["a body that is JSON text already", '{"password":"p"}', "{password:***}"],
  ["what is long", { text: "x".repeat(65), ids: Array(11).fill(1) }, "{text:<строка 65>,ids:[11]}"],
  ["what is deep", { a: { b: { c: { d: 1 }, e: [1] } } }, "{a:{b:{c:{…},e:[1]}}}"],
])("the call log hides %s", (_, data, summary) => {
  expect(summarizeParams({ url: "/api/account.setPin", data })).toBe(summary);
});

// Ten items still pass the list limit, so the summary runs to 637 characters before it is cut to
// 400 and given the ellipsis.
it("the call log says nothing of a sign-in, and at most 400 characters of anything else", () => {
  const params = { ids: Array(10).fill("x".repeat(60)) };
  expect(summarizeParams({ url: "/api/auth.signUp", params })).toBe("");
  expect(summarizeParams({ url: "/api/users.getUsers", params })).toMatch(/^.{400}…$/);
});
