/*
 * These tests run the pack code and the language store on a scripted phone, whose storage and
 * server answers they set themselves. Each starts from a stored Russian pack, then hydrates or
 * syncs, and compares the texts in force, the requests sent or the pack counter. The last two
 * tests are about the stored choice of language, not about the pack.
 */
import { describe, expect, it, vi } from "vitest";
import { ok, scriptedPhone } from "../../../tests/support/scriptedPhone";

/** The phone has stored a Russian pack at version 5 that corrects two texts. */
async function phoneWithPack(stamp?: string) {
  const phone = await scriptedPhone({
    load: async () => ({
      ...(await import("./langpack")),
      ...(await import("./languageStore")),
      ...(await import("../../foundation/i18n/translate")),
      ...(await import("../../platform/keyValueStore")),
    }),
  });
  const strings = { "common.cancel": "нет", "common.error": "беда" };
  // With the phone's own stamp `isCurrentPack` accepts the pack; with another one `readStored`
  // removes it.
  await phone.setItem(
    "langpack.ru",
    JSON.stringify({ stamp: stamp ?? phone.bundleStamp(), version: 5, strings }),
  );
  // A function, so that each call looks the texts up again after a sync.
  return { ...phone, texts: () => [phone.t("common.cancel"), phone.t("common.error")] };
}

describe("a language pack", () => {
  it("that is stored is used without asking the server", async () => {
    const phone = await phoneWithPack();
    await phone.hydrateLocale();
    expect(phone.texts()).toEqual(["нет", "беда"]);
    await phone.syncLangpack("ru");
    expect(phone.server.calls("langpack.getDifference")).toEqual([]);
  });

  it("made for other base texts is dropped and fetched from the start", async () => {
    const phone = await phoneWithPack("another build");
    await phone.syncLangpack("ru");
    expect(phone.texts()).toEqual(["Отмена", "Ошибка"]);
    // The refused pack counts as none, so the request starts from version 0 and not from the
    // stored 5.
    expect(phone.server.calls("langpack.getDifference")[0]?.params).toEqual({ lang: "ru", fromVersion: 0 });
  });

  it("takes nothing but texts from the server", async () => {
    const phone = await phoneWithPack();
    // The number is filtered out before the merge, so the stored "беда" survives.
    const strings = { "common.cancel": "стоп", "common.error": 5 };
    phone.server.on("langpack.getDifference", ok({ version: 7, fromVersion: 5, strings, deleted: [] }));
    await phone.syncLangpack("ru", { force: true });
    expect(phone.texts()).toEqual(["стоп", "беда"]);
  });

  it.each([
    ["patched", { version: 7, fromVersion: 5, deleted: [] }, ["стоп", "беда"], 1],
    ["cut down", { version: 7, fromVersion: 5, deleted: ["common.error"] }, ["стоп", "Ошибка"], 1],
    ["replaced whole", { version: 7, fromVersion: 0, deleted: [] }, ["стоп", "Ошибка"], 1],
    ["kept at the same version", { version: 5, fromVersion: 5, deleted: [] }, ["нет", "беда"], 0],
    ["kept when the answer is malformed", { version: 7, fromVersion: 5 }, ["нет", "беда"], 0],
  ])("is %s", async (_, difference, texts, packRev) => {
    const phone = await phoneWithPack();
    // The stored version is 5. A difference from 5 is merged into the stored texts, while one from
    // 0 replaces them, so "common.error" falls back to the bundled text. Without `deleted` the
    // patching throws before any override is set, and the sync only logs it.
    phone.server.on("langpack.getDifference", ok({ ...difference, strings: { "common.cancel": "стоп" } }));
    await phone.syncLangpack("ru", { force: true });
    expect(phone.texts()).toEqual(texts);
    expect(phone.useLanguageStore.getState().packRev).toBe(packRev);
  });
});

it("the chosen language comes back once the storage does", async () => {
  const phone = await phoneWithPack();
  vi.spyOn(console, "warn").mockReturnValue();
  await phone.setItem("app.language", "en");
  phone.testPlatform.kv.fail(new Error("disk I/O error"));
  await phone.useLanguageStore.getState().hydrate();
  // The storage holds "en", so "ru" can only be the language in force without it.
  expect(phone.getLanguage()).toBe("ru");
  phone.testPlatform.kv.fail(null);
  // Nothing calls `hydrate` again: the store has to repeat the read by itself, hence the polling.
  await expect.poll(() => phone.getLanguage(), { timeout: 3000 }).toBe("en");
});

it("a language picked during the start wins over the stored one", async () => {
  const phone = await phoneWithPack();
  await phone.setItem("app.language", "ru");
  const hydration = phone.useLanguageStore.getState().hydrate();
  // The choice must be made before the hydration is awaited, or the two would not overlap.
  phone.useLanguageStore.getState().setChoice("en");
  await hydration;
  expect([phone.getLanguage(), await phone.getItem("app.language")]).toEqual(["en", '"en"']);
});
