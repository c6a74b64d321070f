import { act, fireEvent, render, renderHook, screen, waitFor } from "@testing-library/react";
import type { ReactNode } from "react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { multiSet } from "../../platform/keyValueStore";
import { testPlatform } from "../../platform/testing";
import { Text, TextInput, View } from "../trackedToolkit";
import { consoleDarkColors, darkColors, lightColors, makeStyles, ThemeProvider, themed, useTheme } from ".";
import { scaledLineHeight } from "./fontScale";
import { installThemePatches } from "./installThemePatches";
import { screenClassFor } from "./screenClass";
import { useThemeStore } from "./themeStore";

const hydrated = () => waitFor(() => expect(useThemeStore.getState().hydrated).toBe(true));
const choose = (change: (store: ReturnType<typeof useThemeStore.getState>) => Promise<void>) =>
  act(() => change(useThemeStore.getState()));

async function show(children: ReactNode) {
  render(children, { wrapper: ThemeProvider });
  await hydrated();
}

async function watch<T>(hook: () => T) {
  const { result } = renderHook(hook, { wrapper: ThemeProvider });
  await hydrated();
  return result;
}

beforeEach(() => {
  testPlatform.reset();
  useThemeStore.setState(useThemeStore.getInitialState());
  installThemePatches();
});

describe("the theme's settings", () => {
  it.each([
    [{ themeMode: "dark", themePalette: "console", chatWallpaper: "0" }, consoleDarkColors, false],
    [{ themeMode: "dim", themePalette: "blue", chatWallpaper: "false" }, lightColors, true],
  ])("are read from %j", async (stored, colors, chatWallpaper) => {
    await multiSet(Object.entries(stored));
    const theme = await watch(useTheme);
    expect(theme.current.colors).toBe(colors);
    expect(useThemeStore.getState().chatWallpaper).toBe(chatWallpaper);
  });

  it("survive a restart", async () => {
    const { setMode, setPalette, setChatWallpaper, hydrate } = useThemeStore.getState();
    await Promise.all([setMode("dark"), setPalette("console"), setChatWallpaper(false)]);
    useThemeStore.setState(useThemeStore.getInitialState());
    await hydrate();
    expect(useThemeStore.getState()).toMatchObject({
      mode: "dark",
      palette: "console",
      chatWallpaper: false,
    });
  });

  it("stay as chosen when storage fails, and tell the caller", async () => {
    vi.spyOn(console, "warn").mockReturnValueOnce();
    testPlatform.kv.fail(new Error("disk full"));
    await expect(useThemeStore.getState().setMode("dark")).rejects.toThrow("disk full");
    await useThemeStore.getState().hydrate();
    expect(useThemeStore.getState()).toMatchObject({ mode: "dark", hydrated: true });
  });

  it("follow the system's appearance only in the system mode", async () => {
    const theme = await watch(useTheme);
    testPlatform.window.set({ scheme: "dark" });
    expect(theme.current.colors).toBe(darkColors);
    await choose((store) => store.setMode("light"));
    expect(theme.current.colors).toBe(lightColors);
  });
});

describe("drawing by the look", () => {
  it("refuses to work outside the provider", () => {
    expect(() => renderHook(useTheme)).toThrow("useTheme вне ThemeProvider");
  });

  it("builds styles once for each look, however many components use them", async () => {
    const useStyles = makeStyles(({ colors }) => ({
      row: { flexDirection: "row", touchAction: "pan-y", backgroundColor: colors.surface },
    }));
    const styles = await watch(() => [useStyles(), useStyles()] as const);
    const [light, sameLight] = styles.current;
    expect(sameLight).toBe(light);
    await choose((store) => store.setMode("dark"));
    expect(styles.current[0].row.backgroundColor).toBe(darkColors.surface);
    await choose((store) => store.setMode("light"));
    expect(styles.current[0]).toBe(light);
  });

  it("swaps a themed component when the palette changes", async () => {
    const Day = themed<{ day: string }>(
      { zuna: ({ day }) => <Text>({day})</Text>, console: ({ day }) => <Text>[{day}]</Text> },
      "Day",
    );
    await show(<Day day="Monday" />);
    screen.getByText("(Monday)");
    await choose((store) => store.setPalette("console"));
    screen.getByText("[Monday]");
  });

  it.each([
    ["zuna", "12px"],
    ["console", "0px"],
  ] as const)("in the %s look rounds a corner of 12 points by %s", async (palette, radius) => {
    await show(<View testID="card" style={{ borderRadius: 12 }} />);
    await choose((store) => store.setPalette(palette));
    expect(getComputedStyle(screen.getByTestId("card")).borderTopLeftRadius).toBe(radius);
  });
});

describe("placeholders", () => {
  it("hide while their input has focus, and the input's own handlers still run", async () => {
    const handlers = { onFocus: vi.fn(), onBlur: vi.fn() };
    await show(<TextInput placeholder="Поиск" {...handlers} />);
    const input = screen.getByPlaceholderText("Поиск");
    fireEvent.focus(input);
    expect(screen.queryByPlaceholderText("Поиск")).toBeNull();
    fireEvent.blur(input);
    screen.getByPlaceholderText("Поиск");
    expect([handlers.onFocus.mock.calls.length, handlers.onBlur.mock.calls.length]).toEqual([1, 1]);
  });

  it("follow the theme's colour unless they have their own", async () => {
    await show(
      <>
        <TextInput placeholder="themed" />
        <TextInput placeholder="own" placeholderTextColor="#123456" />
      </>,
    );
    await choose((store) => store.setMode("dark"));
    const colorOf = (text: string) =>
      screen.getByPlaceholderText(text).style.getPropertyValue("--placeholderTextColor");
    expect([colorOf("themed"), colorOf("own")]).toEqual([darkColors.placeholder, "#123456"]);
  });
});

describe("fitting the device", () => {
  it("lets a text grow by 30% at most, unless it sets its own limit", async () => {
    testPlatform.window.set({ fontScale: 3 });
    await show(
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
    const sizes = ["capped", "own", "unlimited"].map((text) => screen.getByText(text).style.fontSize);
    expect(sizes).toEqual(["13px", "20px", "30px"]);
  });

  it.each([
    [0.85, 22],
    [1.15, 26],
    [2, 29],
  ])("at font scale %d makes a line of 22 points %i high", (scale, height) => {
    expect(scaledLineHeight(22, scale)).toBe(height);
  });

  it.each([
    [359, 800, "compact"],
    [400, 639, "compact"],
    [360, 640, "regular"],
  ])("takes %i × %i for a %s screen", (width, height, screenClass) => {
    expect(screenClassFor({ width, height })).toBe(screenClass);
  });
});
