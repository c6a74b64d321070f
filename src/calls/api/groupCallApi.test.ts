/*
 * Checks that creating and joining a group call are sent again unchanged after a 502.
 */
import { expect, it } from "vitest";
import { ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";

type Api = typeof import("./groupCallApi")["groupCallApi"];

it.each([
  ["createGroupCall", (api: Api) => api.create("team", { type: "ringAll" })],
  ["joinGroupCall", (api: Api) => api.join("g")],
] as const)("repeats %s word for word when its answer was lost", async (method, ask) => {
  const phone = await scriptedPhone({ load: () => import("./groupCallApi") });
  await phone.signIn();
  phone.server.on(`phone.${method}`, refusal(502, "BAD_GATEWAY"), ok({ isModerator: true }));
  expect(await ask(phone.groupCallApi)).toMatchObject({ isModerator: true });
  const [first, second, ...more] = phone.server.calls(`phone.${method}`).map(({ data }) => data);
  // An empty `more` means exactly two requests. For `create`, equal bodies also show that the
  // repeat carries the same random id.
  expect([second, more]).toEqual([first, []]);
});
