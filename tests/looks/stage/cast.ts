import type { Page } from "@playwright/test";
import { newPerson, type Person, signUp } from "../../e2e/steps/account";
import type { TestBackend } from "../../support/backend";
import type { Language } from "./forms";

/** One name is long, to show where room runs out. */
const NAMES = {
  boris: { ru: "Борис", en: "Boris" },
  vera: { ru: "Вера Константинопольская", en: "Vera Featherstonehaugh" },
};

export type Cast = ReturnType<typeof createCast>;

/** The people whom a scene needs besides the one whose phone is looked at. Their phones speak English. */
export function createCast(newPhone: () => Promise<Page>, backend: TestBackend, language: Language) {
  const phones: Page[] = [];
  return {
    async bringOn(role: keyof typeof NAMES): Promise<Person & { phone: Page }> {
      const phone = await newPhone();
      phones.push(phone);
      const person = { ...newPerson(role), name: NAMES[role][language] };
      await signUp(phone, backend, person);
      return { ...person, phone };
    },
    dismiss: () => Promise.all(phones.map((phone) => phone.close())),
  };
}
