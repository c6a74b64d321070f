/*
 * Exercises the toolkit's modules that need no component: alerts, back, app state, links,
 * keyboard, toasts and shares. The test platform plays the device's side and records what was
 * shown, opened or shared. Tests remove the listeners they add, and the platform is reset after
 * each one.
 */
import { Alert, AppState, BackHandler, Keyboard, Linking, Share, ToastAndroid } from "react-native";
import { afterEach, describe, expect, it, vi } from "vitest";
import { closeDialogs, putWindowsAway } from "../openWindows";
import { testPlatform as t } from "../testing";

afterEach(() => {
  t.reset();
  vi.restoreAllMocks();
});

describe("alerts", () => {
  it("wait their turn, also one that a button raises", () => {
    // "third" is raised while "second" already waits, so it must line up behind it and not take
    // the place of "first".
    Alert.alert("first", undefined, [{ text: "Go", onPress: () => Alert.alert("third") }]);
    Alert.alert("second");
    t.alerts.press("Go");
    expect(t.alerts.shown.map(({ title }) => title)).toEqual(["second", "third"]);
    t.alerts.press("OK");
    expect(t.alerts.shown.map(({ title }) => title)).toEqual(["third"]);
  });

  it.each([
    ["closes a cancelable one", true, 0],
    ["leaves any other open", false, 1],
  ])("back %s, and never reaches the screen beneath", (_, cancelable, left) => {
    const [onDismiss, beneath] = [vi.fn(), vi.fn()];
    // Without buttons of its own an alert can still be answered; here only `cancelable` decides
    // whether back may do it.
    Alert.alert("Sure?", undefined, undefined, { cancelable, onDismiss });
    const listener = BackHandler.addEventListener("hardwareBackPress", beneath);
    // Back counts as taken even when the alert stays open, otherwise the screen beneath would
    // react to it.
    expect(t.back()).toBe(true);
    listener.remove();
    expect(t.alerts.shown).toHaveLength(left);
    // The dismissal is heard once if the alert closed (left 0) and not at all if it stayed (left
    // 1).
    expect(onDismiss).toHaveBeenCalledTimes(1 - left);
    expect(beneath).not.toHaveBeenCalled();
  });

  it("are all answered by the back button when their user leaves, also one that had to give way", () => {
    const onDismiss = vi.fn();
    for (const title of ["first", "second"])
      Alert.alert(title, undefined, undefined, { cancelable: true, onDismiss });
    // The first two alerts give way here and the third is raised meanwhile, so `closeDialogs` has
    // to reach both groups.
    const bringBack = putWindowsAway();
    Alert.alert("third", undefined, undefined, { cancelable: true, onDismiss });
    closeDialogs();
    bringBack();
    // Three dismissals, one for each alert, and bringing the windows back must not revive an
    // answered one.
    expect([t.alerts.shown, onDismiss.mock.calls.length]).toEqual([[], 3]);
  });
});

it("back asks the newest listener first and stops at the one that takes it", () => {
  const asked: string[] = [];
  const listeners = ["old", "taker", "new"].map((name) =>
    BackHandler.addEventListener("hardwareBackPress", () => asked.push(name) > 0 && name === "taker"),
  );
  expect(t.back()).toBe(true);
  // "old" is missing because "taker" ended the round before its turn.
  expect(asked).toEqual(["new", "taker"]);
  for (const listener of listeners) listener.remove();
  expect(t.back()).toBe(false);
});

it("app state listeners hear each change once, in order, past one that throws", () => {
  // Keeps the error thrown below out of the test's output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  const heard: string[] = [];
  const listeners = [
    AppState.addEventListener("change", (state) => {
      heard.push(`lock ${state}`);
      throw new Error("broken");
    }),
    AppState.addEventListener("change", () => heard.push(`sync ${AppState.currentState}`)),
  ];
  t.appState.set("background");
  // A repeated state is no change, so it must not be heard again.
  t.appState.set("background");
  for (const listener of listeners) listener.remove();
  // The second listener also reads `currentState`, which must already hold the new value when
  // listeners run.
  expect(heard).toEqual(["lock background", "sync background"]);
});

describe("links", () => {
  it("of the app come back as an event, others go outside", async () => {
    const onLink = vi.fn();
    const listener = Linking.addEventListener("url", onLink);
    await Linking.openURL("zuna://u/anna");
    await Linking.openURL("https://example.org/");
    listener.remove();
    // The app's own link reaches the listener and is absent from the opened ones; the other goes
    // the opposite way.
    expect(onLink.mock.calls).toEqual([[{ url: "zuna://u/anna" }]]);
    expect(t.links.opened).toEqual(["https://example.org/"]);
  });

  // The first address contains "https:" further on, so only its beginning may decide; the last has
  // no scheme at all.
  it.each(["javascript:alert(1)//https:", "blob:https://example.org/1", "data:text/html,x", "/settings"])(
    "like %s are never opened",
    async (url) => {
      expect(await Linking.canOpenURL(url)).toBe(false);
      await expect(Linking.openURL(url)).rejects.toMatchObject({ code: "UNSUPPORTED" });
    },
  );
});

it("the keyboard reports showing, growing and hiding", () => {
  const heard: unknown[] = [];
  const listeners = [
    Keyboard.addListener("keyboardDidShow", (event) => heard.push(event.endCoordinates.height)),
    Keyboard.addListener("keyboardDidHide", () => heard.push("hidden")),
  ];
  for (const height of [0, 300, 300, 340, 0]) t.keyboard.set(height);
  for (const listener of listeners) listener.remove();
  // The initial 0 and the second 300 change nothing and stay silent; 340 is reported as another
  // show.
  expect(heard).toEqual([300, 340, "hidden"]);
});

it("toasts and shares are on record without a page, repeated ones too", async () => {
  ToastAndroid.show("Saved", ToastAndroid.SHORT);
  ToastAndroid.show("Saved", ToastAndroid.SHORT);
  // Sharing resolves here without a dialog to answer.
  await Share.share({ message: "Join me" });
  expect(t.toasts).toEqual(["Saved", "Saved"]);
  expect(t.shared).toEqual([{ message: "Join me" }]);
});
