/*
 * Opens the phone verification screen over the main screen, picks a country in the picker and
 * checks that the number field ends up with the focus.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { renderScreen } from "../../../../tests/support/renderScreen";
import { resetShell, settle, user } from "../../../../tests/support/shellState";
import { useAuthStore } from "../../../session/account/authStore";
import { PhoneCountryPickerScreen } from "../number/PhoneCountryPickerScreen";
import { PhoneVerificationScreen } from "./PhoneVerificationScreen";

it("lets the user type on as soon as a country is picked", async () => {
  resetShell();
  useAuthStore.setState({ user: user() });
  renderScreen(PhoneVerificationScreen, {
    name: "PhoneVerification",
    over: ["Main"],
    routes: { PhoneCountryPicker: PhoneCountryPickerScreen },
  });
  const field = await screen.findByLabelText("Номер телефона");
  await settle(() => fireEvent.click(screen.getByText("Россия")));
  // Dropping the focus by hand makes the last assertion meaningful: it can pass only if the field
  // is focused anew after the second country is clicked.
  field.blur();
  await settle(() => fireEvent.click(screen.getByText("Австралия")));
  expect(document.activeElement).toBe(screen.getByLabelText("Номер телефона"));
});
