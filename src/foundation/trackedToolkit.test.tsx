/*
 * Clicks the toolkit's controls and reads the log of the test platform's analytics, to check which
 * events are reported, with what attributes and at what moment.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { type ComponentRef, createRef } from "react";
import { beforeEach, expect, it, vi } from "vitest";
import { testPlatform } from "../platform/testing";
import { initAnalytics, trackScreen } from "./diagnostics/analytics";
import { Pressable, Text, TouchableOpacity, type View } from "./trackedToolkit";

const events = () =>
  testPlatform.analytics.log.flatMap((call) =>
    call.method === "reportEvent" ? [[call.name, call.attributes]] : [],
  );

// The screen is tracked before the reset, which empties the log of its `screen_view`. The tracker
// still remembers "ChatThread" as the current screen, and the tests rely on that.
beforeEach(() => {
  testPlatform.build.set("APPMETRICA_API_KEY", "key");
  initAnalytics();
  trackScreen("ChatThread");
  testPlatform.reset();
});

// The test id names the control, an empty one gives way to the label, and with neither of them the
// attribute `id` is absent, not undefined.
it.each([
  [{ kind: "pressable", id: "send" }, Pressable, { testID: "send", accessibilityLabel: "Отправить" }],
  [{ kind: "touchable", id: "Отправить" }, TouchableOpacity, { testID: "", accessibilityLabel: "Отправить" }],
  [{ kind: "pressable" }, Pressable, {}],
])("reports a press as %j before the control acts on it", (attributes, Control, props) => {
  // The handler itself takes the snapshot of the log, so the event is in it only if it was
  // reported before `onPress` ran.
  const onPress = vi.fn(events);
  render(
    <Control {...props} onPress={onPress}>
      <Text>press</Text>
    </Control>,
  );
  fireEvent.click(screen.getByText("press"));
  expect(onPress.mock.results[0]?.value).toStrictEqual([
    ["ui_click", { screen: "ChatThread", ...attributes }],
  ]);
});

it("hands on the reference, and reports nothing for a control that does nothing", () => {
  const ref = createRef<ComponentRef<typeof View>>();
  render(<Pressable ref={ref} testID="idle" />);
  fireEvent.click(screen.getByTestId("idle"));
  expect(ref.current).toBe(screen.getByTestId("idle"));
  expect(events()).toEqual([]);
});

it("reports a screen only when it is another one", () => {
  // The setup has already tracked "ChatThread", so the first call is a repeat, and of the two
  // "Chats" only the first is reported.
  for (const name of ["ChatThread", "Chats", "Chats"]) trackScreen(name);
  expect(events()).toEqual([["screen_view", { screen: "Chats" }]]);
});
