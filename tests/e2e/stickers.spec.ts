/*
 * Drives two phones in one chat to check how stickers are drawn, animated and sent. Movement is
 * measured by sampling a sticker's markup over twenty frames and counting the different results,
 * so 1 means that it stands still. Sticker files are intercepted on their way to a page, to alter
 * them or to hold one back, so the routes must be in place before the page asks for them.
 */
import type { Locator, Route } from "@playwright/test";
import { expect, test } from "./fixture";
import { button } from "./steps/account";
import { openChatWith } from "./steps/contacts";
import { twoInChat } from "./steps/media";
import { openStickers } from "./steps/profile";

/** How many different pictures the sticker shows in the next frames of the screen. */
async function posesOf(sticker: Locator): Promise<number> {
  // Without this wait, a sticker that has not been drawn yet could give the same markup twenty
  // times and pass for one that stands still.
  await sticker.locator("svg path[d]").first().waitFor({ state: "attached" });
  return sticker.evaluate(async (view) => {
    const poses = new Set<string>();
    for (let frame = 0; frame < 20; frame++) {
      await new Promise(requestAnimationFrame);
      poses.add(view.innerHTML);
    }
    return poses.size;
  });
}

/** On a busy machine the files and the frames both take their time. */
const expectPoses = (sticker: Locator) => expect.poll(() => posesOf(sticker), { timeout: 60_000 });

test("a sticker moves at the other end, also after a reload, and stands with reduced motion", async ({
  page,
  newPhone,
  backend,
}) => {
  test.slow();
  const borisPage = await newPhone();
  const { anna } = await twoInChat(page, borisPage, backend);

  // One file names a picture and a font on top of its shapes, and another holds nothing that can be drawn.
  const fetched: string[] = [];
  // Listens from before the first sticker arrives and through the reload, so the empty list at the
  // end covers both loadings.
  borisPage.on("request", (request) => request.url().includes("/lure") && fetched.push(request.url()));
  await borisPage.route("**/hello.json", async (route) => {
    const file = await (await route.fetch()).json();
    file.assets = [{ id: "lure", u: "/", p: "lure.png", w: 9, h: 9 }];
    file.fonts = { list: [{ fName: "lure", fFamily: "lure", fPath: "/lure.ttf", origin: 3 }] };
    // A layer has to refer to the picture, or it could stay unfetched merely because nothing uses
    // it.
    file.layers.push({ ...file.layers[0], ty: 2, refId: "lure" });
    await route.fulfill({ json: file });
  });
  await borisPage.route("**/laugh.json", async (route) => {
    const file = await (await route.fetch()).json();
    await route.fulfill({
      json: { ...file, layers: [{ ...file.layers[0], shapes: [{ ty: "gr", it: [{ ty: "el" }] }] }] },
    });
  });

  await openStickers(page);
  await button(page, "😂 Sticker").click();
  await button(page, "👋 Sticker").click();
  const waving = borisPage.getByRole("img", { name: "👋 Sticker" });
  await expectPoses(waving).toBeGreaterThan(2);
  const broken = borisPage.getByRole("img", { name: "😂 Sticker" });
  await expect(broken.getByRole("progressbar")).toHaveCount(0);
  await expect(broken).toHaveText("😂");

  await page.getByRole("tab", { name: "Little things" }).click();
  await expect(page.getByRole("tab", { name: "Little things" })).toHaveAttribute("aria-selected", "true");
  await expect(button(page, "☀️ Sticker")).toBeInViewport();
  await expectPoses(button(page, "👋 Sticker")).toBe(1);

  await borisPage.reload();
  await openChatWith(borisPage, anna);
  await expectPoses(waving).toBeGreaterThan(2);
  // There is no reload after this, so a sticker that is already moving has to react to the change.
  await borisPage.emulateMedia({ reducedMotion: "reduce" });
  await expectPoses(waving).toBe(1);
  expect(fetched).toEqual([]);
});

test("a sticker is sent although its picture arrives during the press", async ({
  page,
  newPhone,
  backend,
}) => {
  // Keeps the first request for the file unanswered until the test continues it, so the button
  // still shows its emoji when the press begins.
  const asked = new Promise<Route>((resolve) => void page.route("**/hello.json", resolve));
  await twoInChat(page, await newPhone(), backend);
  await openStickers(page);
  const waving = button(page, "👋 Sticker");
  await expect(waving).toHaveText("👋");
  await waving.hover();
  await page.mouse.down();
  await (await asked).continue();
  await expect(waving).toHaveText("");
  await page.mouse.up();
  await expect(page.getByRole("img", { name: "👋 Sticker" })).toBeVisible();
});
