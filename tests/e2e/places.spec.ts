/*
 * Sends places and live positions between phones and looks at what the maps really draw, by the
 * colours in screenshots. Each test also records network traffic from its beginning and judges it
 * at the end: no request to a foreign origin, no readable coordinate, no token in the headers that
 * a foreign map server receives. The first two tests use the shared fixture's backend, while the
 * last starts its own together with a small map server and stops both.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Locator, Page } from "@playwright/test";
import { startTestBackend } from "../support/backend";
import { test } from "./fixture";
import { button, newPerson, signUp } from "./steps/account";
import { becomeContacts, openChatWith } from "./steps/contacts";
import { chatRow, createGroup, openChats, openGroupInfo, showInviteCode, submitInvite } from "./steps/groups";
import { filesAtBackend, twoInChat } from "./steps/media";
import { pixelsOf } from "./steps/pixels";
import {
  advanceClock,
  dragMap,
  expect,
  expectMapDrawn,
  leaveMap,
  liveBar,
  liveBubbles,
  marker,
  moveTo,
  openPicker,
  placeBubbles,
  sendFromPicker,
  shareLive,
} from "./steps/places";
import { chooseInMessageMenu } from "./steps/thread";

// Without a graphics card, every pixel of a map costs processor time.
test.use({ deviceScaleFactor: 1, reducedMotion: "reduce" });
test.describe.configure({ timeout: 600_000 });

const LAND = [0xf1, 0xef, 0xe6];
const TOWN_NAME = [0x3b, 0x3a, 0x36];

const pictures = (page: Page) => page.getByTestId("map-picture");

/** Looks at the upper half of a map, below its attribution and clear of any card. */
async function expectColors(map: Locator, ...colors: number[][]): Promise<void> {
  // The whole block is repeated until it passes, and the box is measured anew each time, since the
  // map may still be moving or missing.
  await expect(async () => {
    const { x, y, width, height } = (await map.boundingBox())!;
    // For a map 600 high that starts at 50, the clip runs from 170 to 470.
    const clip = { x, y: y + height * 0.2, width, height: height * 0.5 };
    const pixels = await pixelsOf(await map.page().screenshot({ clip }));
    // The colours that were not found remain in the list, so a failure names them.
    expect(colors.filter((color) => !pixels.holds(color, 8))).toEqual([]);
  }).toPass({ timeout: 60_000 });
}

test("places are sent, shown on the built-in map and found again", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  const boriss = await newPhone();
  const outside: string[] = [];
  const tiles: Promise<Buffer>[] = [];
  for (const page of [annas, boriss]) {
    page.on("request", (request) => {
      // The test for http leaves out blob: and data: addresses, which have another origin but
      // never reach the network.
      if (new URL(request.url()).origin !== backend.origin && /^http/.test(request.url()))
        outside.push(request.url());
    });
  }
  boriss.on("response", (response) => {
    // The body is fetched as soon as the response arrives, because a later reload can make it
    // unavailable. A body that cannot be read counts as empty, so it does not make the Promise.all
    // below fail.
    if (response.url().endsWith(".pbf")) tiles.push(response.body().catch(() => Buffer.alloc(0)));
  });
  await moveTo(annas, 52.52, 13.405);
  await moveTo(boriss, 52.4, 13.06);
  const { anna } = await twoInChat(annas, boriss, backend);

  await openPicker(annas);
  await expect(annas.getByText("accurate to 12 m")).toBeVisible();
  await sendFromPicker(annas, "my current location");

  await openPicker(annas);
  await expect(button(annas, "My location")).toBeVisible();
  await expectMapDrawn(annas);
  // The wheel acts on what lies under the pointer, so the pointer is put on the map first. After
  // zooming, the picker offers the place on the map instead of the current position, until "My
  // location" is pressed.
  await annas.mouse.move(100, 200);
  await annas.mouse.wheel(0, -100);
  await expect(annas.getByText("Send this place")).toBeVisible();
  await button(annas, "My location").click();
  await expect(annas.getByText("accurate to 12 m")).toBeVisible();
  await expectMapDrawn(annas);
  await dragMap(annas, 120, -100);
  await sendFromPicker(annas, "this place");

  // The first pattern is Anna's exact position. The second allows for the drag, which moves the
  // centre south and west by an amount that depends on the zoom: from 52.52 to 52.4…, and from
  // 13.405 to 13.2… or 13.3….
  const [own, dragged] = [/52\.52000, 13\.40500/, /52\.4\d+, 13\.[23]\d+/].map((hasText) =>
    placeBubbles(boriss).filter({ hasText }),
  );
  await expect(pictures(boriss)).toHaveCount(2);
  for (const bubble of [own!, dragged!]) await expectColors(bubble.getByTestId("map-picture"), LAND);

  await own!.click();
  // From 52.52, 13.405 to Boris at 52.4, 13.06 it is about 13.3 km north to south and 23.4 km east
  // to west, which makes 26.9 km.
  await expect(boriss.getByText("27 km away")).toBeVisible();
  await expectMapDrawn(boriss);
  await expectColors(boriss.getByTestId("map"), LAND, TOWN_NAME);
  // Place names stand as plain text in the tiles, so the bytes can be searched. This also shows
  // that tiles were really fetched from the backend.
  expect(Buffer.concat(await Promise.all(tiles)).includes("Berlin")).toBe(true);
  await expect(boriss.getByText(/Natural Earth.*GeoNames/)).toBeVisible();

  // With the maps out of reach, a picture can only be one that was kept.
  await boriss.route("**/maps/**", (route) => route.abort());
  await boriss.reload();
  await openChatWith(boriss, anna);
  await expect(pictures(boriss)).toHaveCount(2);
  await own!.click();
  await expect(boriss.getByTestId("map-marker").getByTestId("map-pin")).toBeInViewport();

  await annas.context().clearPermissions();
  // The empty list grants nothing, so the picker has to offer the button for access, and a place
  // must still be sendable by dragging the map.
  await annas.context().grantPermissions([]);
  await openPicker(annas);
  await expect(button(annas, "Allow location access")).toBeVisible();
  await dragMap(annas, -100, 0);
  await sendFromPicker(annas, "this place");
  await leaveMap(boriss);
  await expect(placeBubbles(boriss)).toHaveCount(3);

  expect(outside).toEqual([]);
});

test("a position is shared live in a group, and only its members can read it", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  const [anna, boris, vera] = [newPerson("Anna"), newPerson("Boris"), newPerson("Vera")];
  const [boriss, veras] = [await newPhone(), await newPhone()];
  // Collects addresses, request bodies and socket frames of the two who share. It starts before
  // they sign up, so that no position can slip past the later search.
  const sent: string[] = [];
  for (const page of [annas, boriss]) {
    page.on("request", (request) => sent.push(request.url(), request.postData() ?? ""));
    page.on("websocket", (socket) => socket.on("framesent", ({ payload }) => sent.push(String(payload))));
  }
  await Promise.all([moveTo(annas, 52.517771, 13.401113), moveTo(boriss, 52.398881, 13.065553)]);
  await Promise.all([
    signUp(annas, backend, anna),
    signUp(boriss, backend, boris),
    signUp(veras, backend, vera),
  ]);
  await becomeContacts(annas, anna, boriss, boris);
  await createGroup(annas, "Hiking", [boris]);
  await openChats(boriss);
  await chatRow(boriss, "Hiking").click();

  await test.step("the marker follows the sharer, and the viewer joins", async () => {
    await shareLive(annas);
    await liveBar(boriss).getByText("Anna is sharing location").click();
    // The shown distances follow from the coordinates: 13.2 km in latitude and 22.8 km in
    // longitude give 26 km here. After Anna's move west only 11.4 km of longitude remain, which
    // gives 17 km.
    await expect(boriss.getByTestId("sharer")).toContainText("26 km");
    await expectMapDrawn(boriss);
    const before = (await marker(boriss, "Anna").boundingBox())!;

    await advanceClock(annas, 20_000);
    await moveTo(annas, 52.517771, 13.233337);
    await expect(boriss.getByTestId("sharer")).toContainText("17 km");
    // Anna went west, so her marker must move left, by more than 50 pixels. The position is polled
    // because the marker may still be on its way when the distance has already changed.
    await expect
      .poll(async () => (await marker(boriss, "Anna").boundingBox())?.x)
      .toBeLessThan(before.x - 50);

    // On Anna's latitude and 0.0148 degrees west of her, which is 1.0 km. The later move to her
    // exact position gives 0 m.
    await moveTo(boriss, 52.517771, 13.218555);
    await expect(boriss.getByTestId("sharer")).toContainText("1,0 km");
    await button(boriss, "Join live location").click();
    await button(boriss, "1 hour").click();
    await expect(liveBar(annas)).toContainText("You and 1 more");
    await advanceClock(boriss, 20_000);
    await moveTo(boriss, 52.517771, 13.233337);
    await expect(boriss.getByTestId("sharer").filter({ hasText: "Anna" })).toContainText("0 m");
  });

  await test.step("a newcomer asks for the key and sees both", async () => {
    await openGroupInfo(annas);
    // Vera joins after the last move of both, so neither marker can owe its place to a new
    // movement.
    await submitInvite(veras, await showInviteCode(annas));
    await liveBar(veras).getByText("Anna and 1 more").click();
    await expect(marker(veras, "Anna")).toBeVisible();
    await expect(marker(veras, "Boris")).toBeVisible();
    // The share has to survive a reload of the sharer's own page.
    await annas.reload();
    await openChats(annas);
    await chatRow(annas, "Hiking").click();
    await expect(liveBar(annas)).toContainText("You and 1 more");
  });

  await test.step("no position is in the clear", () => {
    // Latin-1 maps each byte to one character, so binary files can be searched as text without
    // loss.
    const stored = [...filesAtBackend(backend).values()].map((read) => read().toString("latin1")).join();
    const posts = sent
      .filter((body) => body.includes('"ciphertext"'))
      .map((body) => JSON.parse(body).ciphertext);
    // At least one posted ciphertext must be found in the stored files. Otherwise the search below
    // could come out empty merely because it looked in the wrong place.
    expect(posts.some((ciphertext) => stored.includes(ciphertext))).toBe(true);
    // Base64 would hide a readable coordinate from the search, so the decoded bytes are searched
    // as well.
    const decoded = posts.map((ciphertext) => Buffer.from(ciphertext, "base64").toString("latin1"));
    // These are the first digits of the two latitudes, 52.517771 and 52.398881. Positions in this
    // test are given to six places so that such digits hardly turn up by chance.
    expect([stored, ...sent, ...decoded].filter((text) => /52\.5177|52\.3988/.test(text))).toEqual([]);
  });

  await test.step("the bar, the bubble's deletion and the time each end a share", async () => {
    await leaveMap(boriss);
    await liveBar(boriss).getByRole("button", { name: "Stop" }).click();
    await expect(marker(veras, "Boris")).toBeHidden();
    await liveBar(annas).getByRole("button", { name: "Stop" }).click();
    await expect(liveBubbles(boriss)).toContainText("Live location ended");
    // Boris's share ended first and Anna's was the last, so the map that Vera had open closes by
    // itself.
    await expect(veras.getByTestId("map")).toHaveCount(0);

    await shareLive(annas);
    await expect(liveBar(boriss)).toBeVisible();
    await chooseInMessageMenu(annas, "Live location", "Delete for everyone");
    for (const page of [annas, boriss]) await expect(liveBar(page)).toBeHidden();

    await shareLive(annas);
    await expect(liveBubbles(veras).filter({ hasText: "Anna · updated" })).toBeVisible();
    // Moves the backend's time on by 31 minutes, so that the share runs out without anybody ending
    // it.
    await backend.shiftClock(31 * 60_000);
    try {
      await expect(liveBubbles(veras).filter({ hasText: "Live location ended" })).toBeVisible();
      await expect(liveBar(annas)).toBeHidden();
    } finally {
      // Runs even if an expectation throws, so that the shift does not outlast this step.
      await backend.shiftClock(0);
    }
  });
});

test("a style from another server draws, and that server never sees the token", async ({
  page,
  newPhone,
}) => {
  const heard: { path: string; headers: string }[] = [];
  // Answers any .json path with the green style and everything else, tiles included, with an empty
  // body. The page has another origin, so the browser needs the CORS header to read the answers.
  // The handler uses styleOf from further down, which works because nobody knows the address
  // before that is defined.
  const mapServer = createServer(({ url = "", headers }, response) => {
    heard.push({ path: url, headers: JSON.stringify(headers) });
    response.setHeader("access-control-allow-origin", "*");
    response.end(url.endsWith(".json") ? JSON.stringify(styleOf("outside", "#00C853")) : "");
  });
  // Port 0 lets the system choose a free one, which can be read only once the server is listening.
  await once(mapServer.listen(0, "127.0.0.1"), "listening");
  const outside = `http://127.0.0.1:${(mapServer.address() as AddressInfo).port}`;
  // The name becomes the first part of each tile path, which tells later which style asked for the
  // tile. Tiles come from the outside server for both styles.
  const styleOf = (name: string, color: string) => ({
    version: 8,
    sources: { streets: { type: "vector", tiles: [`${outside}/${name}/{z}/{x}/{y}`] } },
    layers: [
      { id: "ground", type: "background", paint: { "background-color": color } },
      { id: "streets", type: "line", source: "streets", "source-layer": "streets" },
    ],
  });
  const backend = await startTestBackend({
    pages: ".build/tested",
    buildValues: { PLATFORM_TEST: "1" },
    mapStyles: { light: `${outside}/style.json` },
  });

  try {
    const other = await newPhone();
    await Promise.all([page.goto(backend.origin), other.goto(backend.origin)]);
    const { boris } = await twoInChat(page, other, backend);
    await openPicker(page);
    // This is #00C853, the background of the outside style. It is drawn without any tile data.
    await expectColors(page.getByTestId("map"), [0x00, 0xc8, 0x53]);

    const ownStyle = `${backend.origin}/maps/light.json`;
    await backend.control("config", { mapStyleUrl: ownStyle, mapStyleDarkUrl: ownStyle });
    await page.route(ownStyle, async (route) => {
      const response = await route.fetch();
      // The request really goes to the backend, and only a successful answer is replaced by the
      // purple style. If the backend refused it, the refusal would reach the page and the purple
      // would never appear.
      await route.fulfill(response.ok() ? { json: styleOf("own", "#AA00FF") } : { response });
    });
    await page.reload();
    await openChatWith(page, boris);
    await openPicker(page);
    await expectColors(page.getByTestId("map"), [0xaa, 0x00, 0xff]);

    // "/style.json" gives "style.json" and "/own/3/4/2" gives "own". All three must have been
    // heard, or the check for the token would have nothing to judge.
    expect(new Set(heard.map(({ path }) => path.split("/")[1]))).toEqual(
      new Set(["style.json", "outside", "own"]),
    );
    expect(heard.filter(({ headers }) => /resource-token/i.test(headers))).toEqual([]);
  } finally {
    mapServer.close();
    await backend.stop();
  }
});
