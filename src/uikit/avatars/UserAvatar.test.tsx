/*
 * Tests the avatar from the address of its picture up to the online dot and the mood beside it.
 * The stores are real and are filled directly, while the test platform answers the downloads. Time
 * is faked, so each test moves it on by hand to let downloads finish or moods run out. Most of the
 * setup is undone by the next beforeEach, but the signed-in user is not.
 */
import { act, renderHook, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { pngBomb } from "../../../tests/support/pictures";
import { renderThemed } from "../../../tests/support/renderThemed";
import { fullUser } from "../../../tests/support/scriptedPhone";
import { usePresenceStore } from "../../chatdata/directory/presenceStore";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { testPlatform as t } from "../../platform/testing";
import { useAuthStore } from "../../session/account/authStore";
import { authUserFromFull } from "../../session/account/authUser";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { useAvatarProvidersStore } from "./providersStore";
import { UserAvatar, type UserAvatarProps } from "./UserAvatar";
import { useAvatarSource } from "./useAvatarSource";

/**
 * The end is counted from the faked clock, so advancing the timers brings it nearer.
 */
const moodFor = (seconds: number, id = "p_mood") => ({
  id,
  hasVideo: false,
  until: new Date(Date.now() + seconds * 1000).toISOString(),
});
const learn = (card: object) =>
  act(() => useUserDirectoryStore.getState().rememberUsers([{ id: "anna", ...card }]));
/**
 * Advancing by 0 still lets pending promises settle, which is how the tests wait for a download.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const hasSatellite = () => screen.queryByLabelText("Настроение") !== null;

function switchMoods(moodPhotos: boolean) {
  useAppConfigStore.setState(({ config }) => ({
    config: { ...config, features: { ...config.features, moodPhotos } },
  }));
}

async function show(props: Partial<UserAvatarProps> = {}) {
  renderThemed(<UserAvatar userId="anna" name="Anna" showMood showOnline {...props} />);
  await pass(0);
}

// The provider code "p" has an address here, so ids such as "p_x" and "p_mood" lead to a file.
// Everyone counts as online, which leaves it to the component alone whether a dot appears.
beforeEach(async () => {
  await t.reset();
  t.transfers.answer(() => ({ status: 200, data: pngBomb(8) }));
  useAvatarProvidersStore.setState({ providers: { p: "https://files.test" } });
  useUserDirectoryStore.setState({ byId: {} });
  usePresenceStore.setState({ isOnline: () => true });
  switchMoods(true);
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

// Initials taken from the name in the props would be "Y".
it("has the initial of the user's own name where a list says 'You'", async () => {
  useAuthStore.setState({ user: authUserFromFull(fullUser("anna"), null) });
  await show({ name: "You" });
  expect(screen.queryByText("A")).not.toBeNull();
  // No hook resets this store, so a user left here would lend the own name to later tests.
  useAuthStore.setState({ user: null });
});

describe("an avatar's address", () => {
  // The size is the hook's prop, so a rerender can change it alone; 64 is the largest that still
  // takes the small file.
  const open = (userId: string) =>
    renderHook((size) => useAvatarSource(userId, "p_x", size), { initialProps: 64 });

  it("is the cached file, which is waited for, then none, and anew for another size", async () => {
    const { result, rerender } = open("anna");
    expect(result.current.uri).toMatch(/^file:.*anna_p_x_small\.jpg$/);
    // The first failure may only mean that the file is not cached yet: a data address stands in
    // until the download ends.
    act(result.current.onError);
    expect(result.current.uri).toMatch(/^data:/);
    await pass(0);
    expect(result.current.uri).toMatch(/^file:.*anna_p_x_small\.jpg$/);
    // A second failure, now of the downloaded file, ends the attempts for this size.
    act(result.current.onError);
    expect(result.current.uri).toBeNull();
    rerender(65);
    expect(result.current.uri).toMatch(/^file:.*anna_p_x_full\.jpg$/);
  });

  // The download is answered with status 200, yet no file comes of it, and the hook must give null
  // instead of falling back to the remote address.
  it("is never that of the server, from which a stranger's picture could exhaust the memory", async () => {
    vi.spyOn(console, "warn").mockImplementation(() => {});
    t.transfers.answer(() => ({ status: 200, data: pngBomb(11_504) }));
    const { result } = open("mallory");
    act(result.current.onError);
    await pass(0);
    expect(result.current.uri).toBeNull();
  });

  it("comes back when the picture can be had again after all", async () => {
    vi.spyOn(console, "warn").mockImplementation(() => {});
    t.transfers.answer(() => "network");
    const { result } = open("vera");
    act(result.current.onError);
    await pass(0);
    const leaveAndReturn = () => {
      t.appState.set("background");
      t.appState.set("active");
      return pass(0);
    };
    // This return still meets a dead network, which shows that one failed try does not end the
    // waiting.
    await leaveAndReturn();
    expect(result.current.uri).toBeNull();

    t.transfers.answer(() => ({ status: 200, data: pngBomb(8) }));
    await leaveAndReturn();
    expect(result.current.uri).toMatch(/^file:.*vera_p_x_small\.jpg$/);
  });
});

describe("a user's avatar", () => {
  // Each row holds the directory card, the props, whether the server allows moods, and the
  // expected dot and mood, in that order.
  it.each([
    ["a dot and a mood", {}, {}, true, [true, true]],
    ["neither for a deleted user", { isDeleted: true }, {}, true, [false, false]],
    ["neither unless asked", {}, { showMood: false, showOnline: false }, true, [false, false]],
    ["no mood when it is too small", {}, { size: 35 }, true, [true, false]],
    ["no mood while the server has them off", {}, {}, false, [true, false]],
  ])("has %s", async (_, card, props, moodsOn, expected) => {
    switchMoods(moodsOn);
    learn({ mood: moodFor(600), ...card });
    await show(props);
    expect([screen.queryByLabelText("в сети") !== null, hasSatellite()]).toEqual(expected);
  });

  // Null says that there is no picture, unlike undefined, which would have let "p_old" from the
  // directory through.
  it("prefers being told that there is no picture, and tells the directory", async () => {
    learn({ avatarId: "p_old" });
    await show({ avatarId: null });
    expect(screen.queryByText("A")).not.toBeNull();
    expect(useUserDirectoryStore.getState().byId.anna?.avatarId).toBeNull();
  });

  // The mood ends after 90 seconds: it is still there at 60 and must be gone at 120.
  it("loses its mood within a minute of its end", async () => {
    learn({ mood: moodFor(90) });
    await show();
    await pass(60_000);
    expect(hasSatellite()).toBe(true);
    await pass(60_000);
    expect(hasSatellite()).toBe(false);
  });

  // The id "late_mood" has the provider code "late", which is unknown at first, so no address can
  // be built. Either a mood with a known provider or the missing provider's address brings the
  // satellite back.
  it.each([
    ["the next mood", () => learn({ mood: moodFor(600) })],
    [
      "its address is known",
      () => act(() => useAvatarProvidersStore.setState({ providers: { late: "https://files.test" } })),
    ],
  ])("hides a mood without a picture until %s", async (_, change) => {
    learn({ mood: moodFor(600, "late_mood") });
    await show();
    expect(hasSatellite()).toBe(false);
    change();
    await pass(0);
    expect(hasSatellite()).toBe(true);
  });
});
