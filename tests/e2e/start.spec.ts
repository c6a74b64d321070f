import type { Page } from "@playwright/test";
import { expect, openHarness, test } from "./fixture";

type Harness = typeof import("./harness/app.harness");

test.use({ locale: "ru-RU" });

async function signUp(page: Page, userName: string) {
  const app = await openHarness<Harness>(page, "app");
  await app.evaluate((app, userName) => app.signUp(userName), userName);
  await page.getByRole("button", { name: "Отлично, поехали!" }).click();
  await expect(page.getByRole("button", { name: "Контакты" })).toBeVisible();
  return app;
}

test("the first page shows", async ({ page }) => {
  await page.goto("/");
  await expect(page.getByText(/Вход|Войти/).first()).toBeVisible();
});

test("a new account is greeted once, and a restart goes straight to its tabs", async ({ page }) => {
  await signUp(page, "greeted");

  await page.goto("/");
  await page.getByRole("button", { name: "Звонки", exact: true }).click();
  await expect(page.getByRole("button", { name: "Звонки", exact: true })).toHaveAttribute(
    "aria-selected",
    "true",
  );
  await expect(page.getByText("Добро пожаловать в Zuna")).toHaveCount(0);
});

test("a page that slides in does not widen the layout, and the browser's back button closes it", async ({
  page,
}) => {
  const app = await signUp(page, "sliding");

  const frames = await app.evaluate(async (app) => {
    const seen = [];
    app.openRoute("Devices");
    for (const start = performance.now(); performance.now() - start < 1000; ) {
      await new Promise(requestAnimationFrame);
      seen.push({
        layout: `${innerWidth}x${innerHeight}, ${document.documentElement.scrollWidth} wide at ${visualViewport?.scale}`,
        backButtonAt: document.querySelector('[aria-label="Назад"]')?.getBoundingClientRect().x ?? 0,
      });
    }
    return seen;
  });
  expect(Math.max(...frames.map((frame) => frame.backButtonAt))).toBeGreaterThan(100);
  expect([...new Set(frames.map((frame) => frame.layout))]).toEqual(["390x844, 390 wide at 1"]);

  await page.evaluate(() => history.back());
  await expect(page.getByText("Активные устройства")).toHaveCount(0);
  await expect(page.getByRole("button", { name: "Контакты" })).toBeVisible();
});
