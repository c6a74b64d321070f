/*
 * Walks through places shared in a chat, from the bubbles to the map views and the picker. Vera's
 * phone sends a fixed place and a live one, so the page has both to open. Maps are shot with an
 * extra wait for their drawing. The page loses its location permission at the end, since the
 * earlier steps rely on it.
 */
import { becomeContacts, openChatWith } from "../e2e/steps/contacts";
import {
  expectMapDrawn,
  liveBar,
  marker,
  moveTo,
  openPicker,
  placeBubbles,
  sendFromPicker,
  shareLive,
} from "../e2e/steps/places";
import { scenes } from "./stage/scenes";

scenes("places", async ({ page, signUp, bringOn, inEnglish, press, shoot }) => {
  const [anna, vera] = await Promise.all([signUp(), bringOn("vera")]);
  await inEnglish(() => becomeContacts(page, anna, vera.phone, vera));
  // Both positions are set before anything is shared, and they differ, so the two people do not
  // stand on one spot of the map.
  await Promise.all([moveTo(page, 52.52, 13.405), moveTo(vera.phone, 52.4, 13.06)]);
  await openChatWith(vera.phone, anna);
  await openPicker(vera.phone);
  await sendFromPicker(vera.phone, "my current location");
  await shareLive(vera.phone);

  await press("tabs.contacts");
  await page.getByRole("button", { name: `@${vera.userName}` }).click();
  const picture = page.getByTestId("map-picture");
  // The frame of the picture can be there before its image, so the shot also waits for the img
  // inside it.
  await shoot("bubbles", picture, () => picture.locator("img").waitFor());

  const mapDrawn = () => expectMapDrawn(page);
  await placeBubbles(page).click();
  await shoot("view", "geo.view.openIn", mapDrawn);
  await press("common.back");

  await liveBar(page).getByRole("button").first().click();
  await shoot("live", marker(page, vera.name), mapDrawn);
  await press("geo.live.join");
  await shoot("share", "geo.live.warning", mapDrawn);
  await press("common.cancel", "common.back");

  await press("chats.attach.open", "chats.attach.location");
  await shoot("picker", "geo.picker.whereAmI", mapDrawn);
  await press("common.cancel");

  // Without a grant for the location the picker offers to allow access, where the shot before had
  // its button for one's own position.
  await page.context().clearPermissions();
  await page.context().grantPermissions([]);
  await press("chats.attach.open", "chats.attach.location");
  await shoot("world", "geo.picker.allowAccess", mapDrawn);
});
