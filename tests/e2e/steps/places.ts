import type { Page } from "@playwright/test";
import { expect as usualExpect } from "../fixture";
import { button } from "./account";
import { touch, way } from "./fingers";
import { chooseInAttachSheet } from "./media";

/** Without a graphics card, a map on a busy machine slows everything around it. */
export const expect = usualExpect.configure({ timeout: 60_000 });

export const placeBubbles = (page: Page) => page.getByTestId("location-bubble");
export const liveBubbles = (page: Page) => page.getByTestId("live-bubble");
export const liveBar = (page: Page) => page.getByTestId("liveLocationBar");
export const marker = (page: Page, name: string) => page.getByTestId("map-marker").filter({ hasText: name });

export const moveTo = (page: Page, latitude: number, longitude: number) =>
  page.context().setGeolocation({ latitude, longitude, accuracy: 12 });

/** The app posts a move only some time after the one before; this spares the wait. */
export async function advanceClock(page: Page, ms: number): Promise<void> {
  await page.evaluate((ms) => {
    const before = Date.now;
    Date.now = () => before() + ms;
  }, ms);
}

export async function expectMapDrawn(page: Page): Promise<void> {
  await expect(page.getByTestId("map")).toHaveAttribute("aria-busy", "false");
}

/** From a thread. */
export async function openPicker(page: Page): Promise<void> {
  await chooseInAttachSheet(page, "Location");
  await button(page, "Cancel").last().click({ trial: true });
  await expectMapDrawn(page);
}

/** The finger rests before it lifts, so the map does not glide on. */
export async function dragMap(page: Page, right: number, down: number): Promise<void> {
  const path = way([
    { x: 195, y: 330 },
    { x: 195 + right, y: 330 + down },
  ]);
  await touch(page, [path], () => page.waitForTimeout(300));
}

/** From the picker; ends in the thread. */
export async function sendFromPicker(page: Page, what: "my current location" | "this place"): Promise<void> {
  await page.getByRole("button", { name: `Send ${what}` }).click();
  await expect(page.getByTestId("map")).toHaveCount(0);
}

/** From a thread, and back there. */
export async function shareLive(page: Page): Promise<void> {
  await chooseInAttachSheet(page, "Location");
  await button(page, "Share live location").click();
  await button(page, "30 minutes").click();
  await expect(page.getByTestId("map")).toHaveCount(0);
  await expect(liveBar(page)).toContainText("You are sharing your location");
}

/** From a map screen; ends in the thread. */
export async function leaveMap(page: Page): Promise<void> {
  await button(page, "Back").last().click();
  await expect(page.getByTestId("map")).toHaveCount(0);
}

/** Call it before the page is loaded. The returned function counts who follows the phone's position. */
export async function watchPositioning(page: Page): Promise<() => Promise<number>> {
  await page.addInitScript(() => {
    const { geolocation } = navigator;
    const [watch, clear] = [
      geolocation.watchPosition.bind(geolocation),
      geolocation.clearWatch.bind(geolocation),
    ];
    const running = new Set<number>();
    geolocation.watchPosition = (...given) => {
      const id = watch(...given);
      running.add(id);
      return id;
    };
    geolocation.clearWatch = (id) => {
      running.delete(id);
      clear(id);
    };
    Reflect.set(window, "positionWatches", running);
  });
  return () => page.evaluate(() => Reflect.get(window, "positionWatches").size);
}
