/*
 * Runs two phones against a real test backend and follows one encrypted message from key exchange
 * to a restart of the receiver. Accounts come first, then the contact, then the activation of both
 * devices, and only then can a message be encrypted.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestBackend, type TestBackend } from "./support/backend";
import { startPhone, stopPhones } from "./support/phone";
import { signUp } from "./support/signIn";

let backend: TestBackend;

beforeAll(async () => {
  backend = await startTestBackend();
});

afterAll(async () => {
  stopPhones();
  await backend.stop();
});

function start(name: string) {
  return startPhone(name, {
    build: { API_BASE_URL: backend.origin },
    // The modules are imported when a phone loads, and olm is configured before e2ee is imported.
    async load() {
      const { olmBuild } = await import("../src/platform/olm");
      const { configureOlm } = await import("../src/engine/e2ee/olm/olmBuild");
      configureOlm(olmBuild);
      return { e2ee: (await import("../src/engine/e2ee/e2ee")).e2ee };
    },
  });
}

it("exchanges keys through the backend, and keeps them through a restart, none in the clear", async () => {
  const [anna, boris] = [await start("anna"), await start("boris")];
  await expect(anna.e2ee.activateThisDevice()).rejects.toThrow("нет активного аккаунта");
  const annaId = await signUp(anna, backend, "anna_k");
  const borisId = await signUp(boris, backend, "boris_k");
  await anna.apiTransport.post("/api/contacts.addContact", {
    id: { type: "inputUser", userId: borisId },
  });
  await boris.apiTransport.post("/api/contacts.acceptContact", {
    id: { type: "inputUser", userId: annaId },
  });
  await anna.e2ee.activateThisDevice();
  await boris.e2ee.activateThisDevice();

  const [sent] = await anna.e2ee.encryptTo(borisId, "meet at noon");
  const envelope = [annaId, await anna.getOrCreateDeviceId(), sent?.encryptedPayload ?? "", "e1"] as const;
  expect(await boris.e2ee.decryptFrom(...envelope)).toBe("meet at noon");

  // Starting the same name again is the restart. The new instance must read the same envelope with
  // what the first one has stored.
  const { e2ee, testPlatform } = await start("boris");
  expect(await e2ee.decryptFrom(...envelope)).toBe("meet at noon");
  const status = await e2ee.fetchStatus();
  // Anna's message used up one of Boris's 50 one-time keys, which leaves 49. No local key is
  // missing, so the repair reports false, and the top-up brings the number back to 50.
  expect(status.oneTimeKeysLeft).toBe(49);
  expect(await e2ee.repairMissingLocalKeys(status)).toBe(false);
  await e2ee.topUpOneTimeKeysIfNeeded(status);
  expect(await e2ee.fetchStatus()).toMatchObject({ oneTimeKeysLeft: 50 });

  const pickleKey = testPlatform.credentials.dump()[`com.dozezer.olmpickle.${borisId}`]?.password;
  expect(pickleKey).toMatch(/^[0-9a-f]{64}$/);
  // The key belongs in the credential store alone, so neither it nor the message may appear in the
  // ordinary storage. The check above comes first, because an undefined key would make this
  // pattern meaningless.
  expect(JSON.stringify(testPlatform.kv.dump())).not.toMatch(new RegExp(`${pickleKey}|meet at noon`));
}, 60_000);
