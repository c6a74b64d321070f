/*
 * Drives the location screens against a scripted platform and checks what the user sees, what
 * reaches the chat engine and which commands the map gets. The engine and the start of live
 * sharing are mocked. Before each test the platform and the mocks are reset and the device is
 * placed at 52.5, 13.4; a test then scripts its own differences, and those about live sharing also
 * fill or clear the store themselves.
 */
import { fireEvent, renderHook, screen, waitFor } from "@testing-library/react";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { settle } from "../../../tests/support/shellState";
import { t } from "../../foundation/i18n/translate";
import { announceConnection } from "../../foundation/onReturn";
import type { PermissionStatus } from "../../platform/permissions";
import { type ScriptedAnswer, testPlatform } from "../../platform/testing";
import { myUserId } from "../../session/account/myUserId";
import { getOrCreateDeviceId } from "../../session/device/deviceId";
import { useLiveLocationStore } from "../live/liveLocationStore";
import { useLiveLocation } from "../live/useLiveLocation";
import { externalMapLinks } from "./externalMaps";
import { LiveLocationMapScreen } from "./LiveLocationMapScreen";
import { LiveLocationShareSheet } from "./LiveLocationShareSheet";
import { LocationPickerScreen } from "./LocationPickerScreen";

/**
 * Vitest moves vi.mock above the imports, so what the factories hand out has to be created in
 * vi.hoisted. shareLiveLocation is split off because it belongs to a different module than the
 * rest.
 */
const { shareLiveLocation, ...engine } = vi.hoisted(() => ({
  sendLocationMessage: vi.fn(),
  sendAddressedKeyEnvelope: vi.fn(async () => {}),
  shareLiveLocation: vi.fn(),
}));
const { sendLocationMessage } = engine;
vi.mock("../../engine/chatEngine", () => engine);
vi.mock("../live/liveSharing", () => ({ shareLiveLocation }));

/**
 * The picker lies on top of two screens, so a stack of just "Main" and "ChatThread" means that it
 * has closed. The share sheet is registered because one test goes on to it.
 */
function openPicker() {
  return renderScreen(LocationPickerScreen, {
    name: "LocationPicker",
    params: { conversationId: "chat", peerUserId: null },
    over: ["Main", "ChatThread"],
    routes: { LiveLocationShare: LiveLocationShareSheet },
  });
}

const press = async (text: string) => fireEvent.click(await screen.findByText(text));
/**
 * The default accuracy of 12.5 metres appears on the button rounded to 13.
 */
const sendMine = () => t("geo.picker.sendMine", { n: 13 });

beforeEach(() => {
  testPlatform.reset();
  vi.resetAllMocks();
  testPlatform.location.set({ lat: 52.5, lon: 13.4, accuracy: 12.5 });
});

it("sends the own position with its accuracy and address, and gives the map one waiting command", async () => {
  testPlatform.location.address = " Main Street 1 ";
  const { stack } = openPicker();
  await screen.findByText("Main Street 1");
  testPlatform.map.fire("onFinishLoading");
  // The user did not make this move, so it must not count as choosing a place.
  testPlatform.map.fire("onRegionChange", { center: [1, 2], userInteraction: false });
  // The map takes longitude first. The match also fixes the array's length, so a second command
  // would fail here.
  expect(testPlatform.map.commands).toMatchObject([{ center: [13.4, 52.5], zoom: 15 }]);

  await press(sendMine());
  await waitFor(() => expect(stack()).toEqual(["Main", "ChatThread"]));
  // The accuracy goes out as 13, and the address without the spaces around it.
  expect(sendLocationMessage.mock.lastCall?.[2]).toEqual({
    lat: 52.5,
    lon: 13.4,
    accuracy: 13,
    address: "Main Street 1",
  });
});

it("keeps a dragged place against a fix that comes later, and closes only when the place is in the chat", async () => {
  // Only the first send fails; the second press below goes through.
  sendLocationMessage.mockRejectedValueOnce(new Error("disk full"));
  const { route } = openPicker();
  testPlatform.map.fire("onFinishLoading");
  testPlatform.map.fire("onRegionChange", { center: [1, 2], userInteraction: true });
  await screen.findByText(t("geo.picker.whereAmI"));
  await press(t("geo.picker.sendPlace"));

  // The centre [1, 2] is longitude 1, latitude 2. A dragged place carries no accuracy, as that
  // would describe the device's own position.
  expect(sendLocationMessage.mock.lastCall?.[2]).toEqual({ lat: 2, lon: 1 });
  await waitFor(() => expect(testPlatform.alerts.shown).toHaveLength(1));
  // No command means that the later fix did not pull the map away from the dragged place, and the
  // failed send has left the picker open.
  expect([testPlatform.map.commands, route().name]).toEqual([[], "LocationPicker"]);
  await settle();
  await press(t("geo.picker.sendPlace"));
  await waitFor(() => expect(route().name).toBe("ChatThread"));
});

it("offers to look again when no position was found", async () => {
  testPlatform.location.set(null);
  openPicker();
  await screen.findByText(t("geo.picker.failed"));
  // The new position has to be in place before the press, since the retry is what looks for it.
  testPlatform.location.set({ lat: 52.5, lon: 13.4, accuracy: 12.5 });
  await press(t("geo.picker.retry"));
  await screen.findByText(sendMine());
});

it("asks for access only until it is given, wherever the user gives it", async () => {
  // Both permissions change together, because access reads as "blocked" only when neither of them
  // can be asked for.
  const allow = (status: PermissionStatus) => {
    for (const permission of ["ACCESS_FINE_LOCATION", "ACCESS_COARSE_LOCATION"] as const)
      testPlatform.permissions.set(permission, status);
  };
  allow("blocked");
  openPicker();
  await screen.findByText(t("geo.picker.allowAccess"));
  allow("granted");
  // Nothing is pressed in between, so the screen must notice the access by itself. A check that
  // comes once a second needs more than Testing Library's default wait of one second.
  await screen.findByText(sendMine(), {}, { timeout: 3000 });
  expect(screen.queryByText(t("geo.picker.allowAccess"))).toBeNull();
});

it("closes the picker with the sheet once sharing has started", async () => {
  const { stack } = openPicker();
  await press(t("geo.live.start"));
  await press(t("geo.live.period.1h"));
  await waitFor(() => expect(stack()).toEqual(["Main", "ChatThread"]));
  // The period of one hour is handed over as 60 minutes.
  expect(shareLiveLocation).toHaveBeenCalledExactlyOnceWith("chat", null, 60);
});

it("asks who shares in a chat of which nothing is known, until the server has answered", async () => {
  const share = { userId: "anna", deviceId: "phone", until: new Date(Date.now() + 60_000).toISOString() };
  // Served in order: first a server failure, then the session.
  const answers = [{ status: 503 }, { status: 200, data: { session: { sessionId: "s", shares: [share] } } }];
  const answer = vi.fn(async () => ({ headers: {}, data: {}, ...answers.shift() }) as ScriptedAnswer);
  testPlatform.http.answer(answer);
  useLiveLocationStore.getState().clear();
  // Two users of the same chat at once: the two calls counted below are the 503 and the 200, so
  // the hooks share each request.
  const { result } = renderHook(() => [useLiveLocation("chat"), useLiveLocation("chat")]);
  await waitFor(() => expect(answers).toHaveLength(1));
  await settle(announceConnection);
  await waitFor(() => expect(result.current[0]?.session?.shares).toMatchObject([{ userId: "anna" }]));
  expect(answer).toHaveBeenCalledTimes(2);

  answers.push({ status: 200, data: { session: { sessionId: "next", shares: [share] } } });
  // Forgetting what is known makes the mounted hooks ask again, which brings the session "next".
  await settle(useLiveLocationStore.getState().forget);
  await waitFor(() => expect(result.current[0]?.session?.sessionId).toBe("next"));
});

it("brings the sharers into view where they are now, not where they were last heard of", async () => {
  testPlatform.location.set(null);
  const placeAnna = (lon: number) => {
    const snapshot = { lat: 50, lon, accuracy: 5, ts: 1 };
    const share = { userId: "anna", deviceId: "phone", until: Date.now() + 60_000, updatedAt: 1, snapshot };
    useLiveLocationStore.setState({
      sessions: { chat: { sessionId: "s", shares: [share], keyMissing: false } },
    });
  };
  // Holds the resolver of the pending refresh, so that the test decides when it ends.
  let answer = (_: null) => {};
  useLiveLocationStore.setState({ refresh: () => new Promise((resolve) => (answer = resolve)) });
  placeAnna(10);
  renderScreen(LiveLocationMapScreen, { name: "LiveLocationMap", params: { conversationId: "chat" } });
  await screen.findByText(t("geo.live.join"));
  testPlatform.map.fire("onFinishLoading");

  // Anna moves from longitude 10 to 11 before the refresh ends. A single command to 11 shows that
  // the map waited for it.
  placeAnna(11);
  answer(null);
  await waitFor(() => expect(testPlatform.map.commands).toMatchObject([{ center: [11, 50] }]));
});

it.each([
  ["where the user has walked to", false],
  ["the user's own share, while there is one", true],
])("measures distances on the live map from %s", async (_, isSharing) => {
  // Time still runs by itself, so that the waits work, but can also be jumped ahead.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  testPlatform.permissions.set("ACCESS_FINE_LOCATION", "granted");
  const meeting = { lat: 50, lon: 10, accuracy: 5 };
  // A tenth of a degree of latitude is about 11 km, hence the /^11 / below.
  testPlatform.location.set({ ...meeting, lat: 50.1 });
  const common = { until: Date.now() + 600_000, updatedAt: 1, snapshot: { ...meeting, ts: 1 } };
  const anna = { ...common, userId: "anna", deviceId: "phone" };
  // Only the user id and device id together make a share this device's own.
  const mine = { ...common, userId: myUserId(), deviceId: await getOrCreateDeviceId() };
  useLiveLocationStore.setState({
    refresh: async () => null,
    sessions: { chat: { sessionId: "s", shares: isSharing ? [anna, mine] : [anna], keyMissing: false } },
  });
  renderScreen(LiveLocationMapScreen, { name: "LiveLocationMap", params: { conversationId: "chat" } });
  if (!isSharing) {
    await screen.findByText(/^11 /);
    testPlatform.location.set(meeting);
    // Ten seconds is FOLLOW_EVERY_MS, after which the position is read anew. With an own share the
    // distance is 0 from the start, although the device is still 11 km away.
    await settle(() => vi.advanceTimersByTimeAsync(10_000));
  }
  await screen.findByText(/^0 /);
});

it("writes each map app's link in that app's order of coordinates", () => {
  const place = { lat: 55.75, lon: 37.62 };
  // Without a label the coordinates serve as the name, with their comma encoded.
  expect(externalMapLinks(place, undefined, "android")[0]?.url).toBe(
    "geo:55.75,37.62?q=55.75,37.62(55.75%2C37.62)",
  );
  // The label ends in half a surrogate pair, which is dropped before encoding. The last two links
  // put longitude first.
  expect(externalMapLinks(place, "A&B\ud83d", "ios").map(({ url }) => url)).toEqual([
    "maps://?ll=55.75,37.62&q=A%26B",
    "comgooglemaps://?q=55.75,37.62&center=55.75,37.62",
    "yandexmaps://maps.yandex.ru/?pt=37.62,55.75&z=16",
    "dgis://2gis.ru/geo/37.62,55.75",
  ]);
});
