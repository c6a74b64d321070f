/*
 * Opens an alert on the test platform, presses back and compares which handlers ran. Each row
 * gives the button styles, whether the caller passes onDismiss, and the handlers expected.
 */
import { expect, it } from "vitest";
import { testPlatform } from "../platform/testing";
import { installAlertBackButton } from "./alertBackButton";
import { Alert } from "./trackedToolkit";

it.each([
  ["the cancel button", ["default", "cancel"], false, ["cancel"]],
  ["the only button", ["destructive"], false, ["destructive"]],
  ["nothing when no button is the obvious one", ["default", "destructive"], false, []],
  ["the caller's own handler before any button", ["cancel"], true, ["onDismiss"]],
] as const)("back closes an alert and runs %s", (_, styles, hasHandler, expected) => {
  installAlertBackButton();
  const ran: string[] = [];
  const buttons = styles.map((style) => ({ text: style, style, onPress: () => ran.push(style) }));
  const onDismiss = hasHandler ? () => void ran.push("onDismiss") : undefined;
  // Back closes the alert although the caller asks for `cancelable: false`, because the installed
  // wrapper overrides that.
  Alert.alert("Удалить?", undefined, buttons, { cancelable: false, onDismiss });

  testPlatform.back();

  expect(ran).toEqual(expected);
  expect(testPlatform.alerts.shown).toEqual([]);
});
