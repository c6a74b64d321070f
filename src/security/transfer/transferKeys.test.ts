/*
 * Checks against the real libolm build that sealing to a transfer key and opening with it fit
 * together, and what the safety code looks like.
 */
import { beforeAll, expect, it } from "vitest";
import { configureOlm } from "../../engine/e2ee/olm/olmBuild";
import { olmBuild } from "../../platform/olm";
import { createTransferKeyPair, openFromDevice, safetyCode, sealForDevice } from "./transferKeys";

beforeAll(() => configureOlm(olmBuild));

it("opens a sealed text with its own key only, padded or not", async () => {
  const [own, other] = [await createTransferKeyPair(), await createTransferKeyPair()];
  const sealed = await sealForDevice(own.publicKey, "a2V5");
  // A key of 32 bytes has one "=" at its end in base64, so this takes off the whole padding.
  expect(await openFromDevice(own.privateKey.replace("=", ""), sealed)).toBe("a2V5");
  await expect(openFromDevice(other.privateKey, sealed)).rejects.toThrow();
});

// The second code keeps its leading zero: the number 28037 is padded to 028037.
it.each([
  ["abc", "432 319"],
  ["g", "028 037"],
])("gives %s the safety code %s", async (key, code) => {
  expect(await safetyCode(key)).toBe(code);
});

it("refuses keys that would overrun libolm's stack, and works on", async () => {
  const huge = "A".repeat(70_000);
  const { publicKey, privateKey } = await createTransferKeyPair();
  const sealed = await sealForDevice(publicKey, "a2V5");
  await expect(safetyCode(huge)).rejects.toThrow();
  await expect(sealForDevice(huge, "a2V5")).rejects.toThrow();
  // One field at a time is replaced, so neither check can hide behind the other.
  for (const name of ["ephemeral", "mac"]) {
    await expect(
      openFromDevice(privateKey, JSON.stringify({ ...JSON.parse(sealed), [name]: huge })),
    ).rejects.toThrow();
  }
  expect(await openFromDevice(privateKey, sealed)).toBe("a2V5");
});
