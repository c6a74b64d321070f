/*
 * Walks the module-level state of `olmBuild` through one sequence; the unconfigured case must come
 * first, since nothing resets that state.
 */
import { expect, it, vi } from "vitest";
import { olmBuild } from "../../../platform/olm";
import { configureOlm, getOlm, initOlm } from "./olmBuild";

it("keeps the first build, shares its initialisation and repeats a failed one", async () => {
  await expect(initOlm()).rejects.toThrow("configureOlm не вызван");

  const init = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue(undefined);
  const build = { ...olmBuild, init };
  configureOlm(build);
  configureOlm(build);
  expect(() => configureOlm(olmBuild)).toThrow("уже выбрана другая");
  expect(getOlm()).toBe(build);

  const failed = await Promise.allSettled([initOlm(), initOlm()]);
  expect(failed.map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  await Promise.all([initOlm(), initOlm()]);
  await initOlm();
  // Five calls after configuration reach `init` twice: the first pair shares the failure, the
  // second pair the retry, and the last reuses its result.
  expect(init).toHaveBeenCalledTimes(2);
});
