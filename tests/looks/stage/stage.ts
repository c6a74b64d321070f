import type { Locator, Page } from "@playwright/test";
import type { TextKey } from "../../../src/foundation/i18n/bundles";
import { openHarness } from "../../e2e/fixture";
import type * as LooksHarness from "../../e2e/harness/looks.harness";
import { newPerson, type Person, signUp } from "../../e2e/steps/account";
import type { TestBackend } from "../../support/backend";
import type { Finding } from "../inspection/finding";
import { type Form, formName, formsIn, type Language, PHONES, SHEET_FORMS } from "./forms";
import type { Pictures } from "./sheet";

/** What a run has seen, by the name of the scene. */
export interface Takes {
  pictures: Map<string, Pictures>;
  findings: (Finding & { scene: string; form: string })[];
  /** The app's routes that have been in none of the scenes. */
  unseenRoutes?: string[];
}

export type Stage = Awaited<ReturnType<typeof openStage>>;

/** Starts the app on the page, signed out and in the given language. */
export async function openStage(page: Page, backend: TestBackend, language: Language, takes: Takes) {
  const app = await openHarness<typeof LooksHarness>(page, "looks");
  const texts = await app.evaluate((app, language) => app.bundleOf(language), language);
  const routes = await app.evaluate((app) => app.SCREEN_ROUTES);
  const speak = (choice: Language) => app.evaluate((app, choice) => app.speak(choice), choice);
  await speak(language);

  /** The app's text, up to its first placeholder. */
  const text = (key: TextKey) => texts[key]?.split("{")[0]?.trim() ?? key;

  /** The topmost control whose name begins with the text, which the console look may put in brackets. */
  const control = (role: Parameters<Page["getByRole"]>[0], key: TextKey): Locator =>
    page
      .getByRole(role, { name: new RegExp(`^\\[?${text(key).replace(/[.*+?^$()|[\]\\]/g, "\\$&")}`) })
      .last();

  /** For the browser tests' steps, which read English. Changing the language leads back to the first screen. */
  async function inEnglish(steps: () => Promise<unknown>): Promise<void> {
    await speak("en");
    await steps();
    await speak(language);
  }

  async function wear(form: Form): Promise<void> {
    const { width, height, fontScale } = PHONES[form.phone];
    await page.setViewportSize({ width, height });
    await app.evaluate((app, look) => app.wear(look), { ...form, fontScale });
  }

  /** A screen reader's announcement of the same text comes before the page is drawn. */
  const shown = (words: string) =>
    page.getByText(words).and(page.locator(":not(.spoken)")).filter({ visible: true });

  return {
    page,
    backend,
    app,
    language,
    text,
    control,
    inEnglish,

    /** Presses these buttons, one after the other. */
    async press(...keys: TextKey[]): Promise<void> {
      for (const key of keys) await control("button", key).click();
    },

    /** Ends on the main tabs. */
    async signUp(person = newPerson("Anna")): Promise<Person> {
      await inEnglish(() => signUp(page, backend, person));
      return person;
    },

    /**
     * Waits until the text is on the screen, then inspects the scene in every form and takes its pictures.
     * `untilDrawn` waits for what takes a while to follow a change of form.
     */
    async shoot(scene: string, sign: TextKey | Locator, untilDrawn?: () => Promise<void>): Promise<void> {
      const awaited = typeof sign === "string" ? shown(text(sign)) : sign;
      await awaited.last().waitFor();
      const pictures: Pictures = takes.pictures.get(scene) ?? new Map();
      takes.pictures.set(scene, pictures);
      const route = await app.evaluate((app) => app.currentRoute()?.name);
      takes.unseenRoutes = (takes.unseenRoutes ?? routes).filter((name) => name !== route);

      for (const form of formsIn(language)) {
        await wear(form);
        const name = formName(form);
        const findings = await app.evaluate((app) => app.inspect());
        takes.findings.push(...findings.map((finding) => ({ ...finding, scene, form: name })));
        if (!SHEET_FORMS.map(formName).includes(name)) continue;
        await untilDrawn?.();
        pictures.set(name, await page.screenshot());
      }
      // What a screen reader hears depends on the language alone.
      const faults = await app.evaluate((app) => app.findScreenReaderFaults());
      takes.findings.push(...faults.map((fault) => ({ ...fault, scene, form: language })));
    },
  };
}
