/*
 * Mounts the sign-in stack on a phone whose server is scripted, and lets a test act as its user. A
 * test awaits `authPhone`, calls `show` to render, then types and presses through the helpers at
 * the end, which search the global `screen`. What came of it is read back from the navigation
 * state, the recorded calls, the alerts and the session.
 */
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { expect } from "vitest";
import type { AuthRoutes } from "../../src/routes/routes";
import { fullUser, ok, scriptedPhone } from "./scriptedPhone";

/**
 * The imports stand inside the function so that the screens load when it is called, not when this
 * module is.
 */
async function loadScreens() {
  const { createNavigationContainerRef, NavigationContainer } = await import("../../src/platform/navigation");
  return {
    createNavigationContainerRef,
    NavigationContainer,
    ...(await import("../../src/foundation/theme")),
    ...(await import("../../src/platform/safeArea")),
    ...(await import("../../src/session/signIn/recoveryDraft")),
    ...(await import("../../src/session/signIn/requestedRecovery")),
    ...(await import("../../src/shell/navigation/AuthNavigator")),
    ...(await import("../../src/shell/welcome/welcomeFlag")),
    ...(await import("../../src/uikit/device/devicePerformance")),
  };
}

/**
 * Its user is "anna", the id that `signsIn` waits for.
 */
export const AUTHORIZED = ok({
  type: "auth.authorization",
  user: fullUser("anna"),
  tokens: { accessToken: "access", refreshToken: "refresh" },
  deviceRole: "primary",
});

export type AuthPhone = Awaited<ReturnType<typeof authPhone>>;

/** A signed-out phone with a scripted server, for the screens of the sign-in stack. */
export async function authPhone() {
  const phone = await scriptedPhone({ load: loadScreens });
  const { ThemeProvider, SafeAreaProvider, NavigationContainer, AuthNavigator, testPlatform } = phone;
  const navigation = phone.createNavigationContainerRef<AuthRoutes>();
  // Set before anything is rendered, so that the first screen already finds motion reduced.
  phone.useDevicePerformanceStore.setState({ reduceMotion: true });
  // From bottom to top, so the last name is the screen on top. Without a navigation state the list
  // is empty.
  const stack = () => navigation.getRootState()?.routes.map(({ name }) => name) ?? [];

  return {
    ...phone,
    stack,
    sent: (method: Parameters<typeof phone.server.calls>[0]) =>
      phone.server.calls(method).map(({ data }) => data),
    reaches: (name: keyof AuthRoutes) => waitFor(() => expect(stack().at(-1)).toBe(name)),
    signsIn: () => waitFor(() => expect(phone.auth().user?.id).toBe("anna")),

    /** Shows the login screen, with this route over it if one is named. */
    show<Name extends keyof AuthRoutes>(name?: Name, params?: AuthRoutes[Name]) {
      // With a name the stack starts as Login and that route above it, so going back leads to
      // Login; without one it is Login alone.
      const routes = [{ name: "Login" }, ...(name ? [{ name, params }] : [])];
      const page = (
        <ThemeProvider>
          <SafeAreaProvider initialMetrics={phone.initialWindowMetrics}>
            <NavigationContainer ref={navigation} initialState={{ routes }}>
              <AuthNavigator />
            </NavigationContainer>
          </SafeAreaProvider>
        </ThemeProvider>
      );
      // The asynchronous `act` also lets updates settle that the first render sets off.
      return act(async () => void render(page));
    },

    /** Waits for an alert, presses its button, and gives the alert's title and message. */
    async answerAlert(button = "OK") {
      // Exactly one alert must be there: with two, this keeps failing until `waitFor` gives up.
      await waitFor(() => expect(testPlatform.alerts.shown).toHaveLength(1));
      const [alert] = testPlatform.alerts.shown;
      testPlatform.alerts.press(button);
      return [alert?.title, alert?.message];
    },
  };
}

/** The field of that name on the topmost screen; those below it stay mounted. */
export function field(label: string): HTMLInputElement {
  // `getAllByLabelText` throws when nothing matches, so the fallback below only satisfies the
  // type.
  const input = screen.getAllByLabelText<HTMLInputElement>(label, { selector: "input" }).at(-1);
  return input ?? expect.unreachable();
}

/**
 * `getByRole` throws when two buttons match; unlike `field`, it does not pick the last.
 */
export const button = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name });
export const press = (name: string) => fireEvent.click(button(name));
export const pressEnter = (label: string) => fireEvent.keyDown(field(label), { key: "Enter" });

export function fill(texts: Record<string, string>): void {
  // Each field is looked up just before its change, so an earlier text may make a later field
  // appear.
  for (const [label, value] of Object.entries(texts)) fireEvent.change(field(label), { target: { value } });
}

export function giveConsents(): void {
  // A click toggles, so a box that was already ticked ends up unticked.
  for (const box of screen.getAllByRole("checkbox")) fireEvent.click(box);
}
