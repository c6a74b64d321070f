/*
 * Draws small components under the real provider, changes the theme store or the simulated device,
 * and checks what comes out on the screen. The store outlives a single test, so the setup puts
 * back its mode and palette besides resetting the platform. Changes of the store go through `act`,
 * so that React has redrawn before the next expectation.
 */
import { act, fireEvent, render, renderHook, screen } from "@testing-library/react";
import type { ReactNode } from "react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { testPlatform } from "../../platform/testing";
import { Text, TextInput, View } from "../trackedToolkit";
import { darkColors, lightColors, makeStyles, ThemeProvider, themed, useTheme } from ".";
import { scaledLineHeight } from "./fontScale";
import { installThemePatches } from "./installThemePatches";
import { screenClassFor } from "./screenClass";
import { useThemeStore } from "./themeStore";

const choose = (change: (store: ReturnType<typeof useThemeStore.getState>) => void) =>
  act(() => change(useThemeStore.getState()));
const show = (children: ReactNode) => render(children, { wrapper: ThemeProvider });
const watch = <T,>(hook: () => T) => renderHook(hook, { wrapper: ThemeProvider }).result;

// Repeating the installation does not stack up the wrappers of texts and inputs, because
// `patchRender` leaves a component alone once it carries the marker.
beforeEach(() => {
  testPlatform.reset();
  choose((store) => store.setMode("system"));
  choose((store) => store.setPalette("zuna"));
  installThemePatches();
});

it("follows the system's appearance only in the system mode", () => {
  const theme = watch(useTheme);
  act(() => testPlatform.window.set({ scheme: "dark" }));
  expect(theme.current.colors).toBe(darkColors);
  // The system is still dark here, so light colours prove that the chosen mode wins.
  choose((store) => store.setMode("light"));
  expect(theme.current.colors).toBe(lightColors);
});

describe("drawing by the look", () => {
  it("refuses to work outside the provider", () => {
    expect(() => renderHook(useTheme)).toThrow("useTheme вне ThemeProvider");
  });

  it("builds styles once for each look, however many components use them", () => {
    const useStyles = makeStyles(({ colors }) => ({
      row: { flexDirection: "row", touchAction: "pan-y", backgroundColor: colors.surface },
    }));
    // Two calls of the hook stand for two components that share one sheet.
    const styles = watch(() => [useStyles(), useStyles()] as const);
    const [light, sameLight] = styles.current;
    expect(sameLight).toBe(light);
    choose((store) => store.setMode("dark"));
    expect(styles.current[0].row.backgroundColor).toBe(darkColors.surface);
    choose((store) => store.setMode("light"));
    // Back in the first look, the very same object shows that the sheet came from the cache and
    // not from a second build.
    expect(styles.current[0]).toBe(light);
  });

  it("swaps a themed component when the palette changes", () => {
    const Day = themed<{ day: string }>(
      { zuna: ({ day }) => <Text>({day})</Text>, console: ({ day }) => <Text>[{day}]</Text> },
      "Day",
    );
    show(<Day day="Monday" />);
    screen.getByText("(Monday)");
    choose((store) => store.setPalette("console"));
    screen.getByText("[Monday]");
  });

  it.each([
    ["zuna", "12px"],
    ["console", "0px"],
  ] as const)("in the %s look rounds a corner of 12 points by %s", (palette, radius) => {
    show(<View testID="card" style={{ borderRadius: 12 }} />);
    // The palette changes after the card is drawn, so the console row also shows that a view
    // already on the screen loses its rounding.
    choose((store) => store.setPalette(palette));
    expect(getComputedStyle(screen.getByTestId("card")).borderTopLeftRadius).toBe(radius);
  });
});

describe("placeholders", () => {
  it("hide while their input has focus, and the input's own handlers still run", () => {
    const handlers = { onFocus: vi.fn(), onBlur: vi.fn() };
    show(<TextInput placeholder="Поиск" {...handlers} />);
    const input = screen.getByPlaceholderText("Поиск");
    fireEvent.focus(input);
    expect(screen.queryByPlaceholderText("Поиск")).toBeNull();
    fireEvent.blur(input);
    screen.getByPlaceholderText("Поиск");
    expect([handlers.onFocus.mock.calls.length, handlers.onBlur.mock.calls.length]).toEqual([1, 1]);
  });

  it("follow the theme's colour unless they have their own", () => {
    show(
      <>
        <TextInput placeholder="themed" />
        <TextInput placeholder="own" placeholderTextColor="#123456" />
      </>,
    );
    // The new colour travels through the provider's layout effect into the placeholder store, and
    // from there to both inputs, where an input's own colour takes precedence.
    choose((store) => store.setMode("dark"));
    const colorOf = (text: string) =>
      screen.getByPlaceholderText(text).style.getPropertyValue("--placeholderTextColor");
    expect([colorOf("themed"), colorOf("own")]).toEqual([darkColors.placeholder, "#123456"]);
  });
});

describe("fitting the device", () => {
  it("lets a text grow by 30% at most, unless it sets its own limit", () => {
    testPlatform.window.set({ fontScale: 3 });
    show(
      <>
        <Text style={{ fontSize: 10 }}>capped</Text>
        <Text style={{ fontSize: 10 }} maxFontSizeMultiplier={2}>
          own
        </Text>
        <Text style={{ fontSize: 10 }} maxFontSizeMultiplier={0}>
          unlimited
        </Text>
      </>,
    );
    // The cap of 1.3 turns 10 points into 13, and an own limit of 2 turns them into 20. Zero is a
    // number too, so `withFontScaleCap` leaves it in place, and React Native takes it as no limit:
    // 10 × 3 = 30.
    const sizes = ["capped", "own", "unlimited"].map((text) => screen.getByText(text).style.fontSize);
    expect(sizes).toEqual(["13px", "20px", "30px"]);
  });

  // A scale below 1 does not shrink the line. 22 × 1.15 = 25.3 is rounded up to 26, and a scale of
  // 2 is cut to 1.3, which gives 28.6 and so 29.
  it.each([
    [0.85, 22],
    [1.15, 26],
    [2, 29],
  ])("at font scale %d makes a line of 22 points %i high", (scale, height) => {
    expect(scaledLineHeight(22, scale)).toBe(height);
  });

  // The first two rows miss one limit by a single point each, and the last one meets both exactly.
  it.each([
    [359, 800, "compact"],
    [400, 639, "compact"],
    [360, 640, "regular"],
  ])("takes %i × %i for a %s screen", (width, height, screenClass) => {
    expect(screenClassFor({ width, height })).toBe(screenClass);
  });
});
