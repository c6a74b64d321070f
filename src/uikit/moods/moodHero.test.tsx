/*
 * Runs the mood overlay and its video against a simulated platform, with faked time, and checks
 * when the large picture opens, closes and reports the end of a play. Player events are fired by
 * hand, because no real video runs. The expected times are sums of the phases, so a change to a
 * duration has to be repeated here.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { timeAnimations } from "../../../tests/support/timedAnimations";
import { testPlatform as t } from "../../platform/testing";
import { useAvatarProvidersStore } from "../avatars/providersStore";
import { useDevicePerformanceStore } from "../device/devicePerformance";
import { satelliteAtCorner } from "./badgeLayout";
import { MoodHeroMedia } from "./MoodHeroMedia";
import { MoodHeroOverlay } from "./MoodHeroOverlay";

const MOOD = { id: "p_m", hasVideo: true, kind: "wink", until: "2999-01-01T00:00:00Z" };

/**
 * The default label is the one for showing the mood. An open window is tapped by its own closing
 * label.
 */
const tap = (label = "Настроение") => fireEvent.click(screen.getByLabelText(label));
const isOpen = () => screen.queryByTestId("mood-window") !== null;

/** In small steps, since a phase starts its timer only once it is rendered. */
async function pass(ms: number) {
  for (let left = ms; left > 0; left -= 10) await act(() => vi.advanceTimersByTimeAsync(10));
}

/**
 * The order matters. The first wait lets the file arrive so that there is a player to load, and
 * the second lets the photo's hold pass. An end that came before the video had begun to fade in
 * would be ignored.
 */
async function playToItsEnd() {
  await pass(50);
  t.video.fire("video", "onLoad");
  await pass(1500);
  t.video.fire("video", "onEnd");
}

beforeEach(async () => {
  await t.reset();
  t.transfers.answer(() => ({ status: 200, data: "bytes" }));
  useAvatarProvidersStore.setState({ providers: { p: "https://files.test" } });
  useDevicePerformanceStore.setState({ reduceMotion: false });
  vi.useFakeTimers();
  timeAnimations();
});
afterEach(() => void vi.useRealTimers());

describe("the mood overlay", () => {
  function show(hasVideo: boolean, compact = true) {
    renderThemed(
      <MoodHeroOverlay
        userId="u"
        name="Anna"
        mood={{ ...MOOD, hasVideo }}
        avatarSize={56}
        anchor={satelliteAtCorner}
        compact={compact}
      >
        {null}
      </MoodHeroOverlay>,
    );
  }

  // Allows 60 ms either way, because phases start their timers only after a render. For 2700 the
  // window must be open at 2640 and gone at 2760.
  async function expectToCloseAfter(ms: number) {
    await pass(ms - 60);
    expect(isOpen()).toBe(true);
    await pass(120);
    expect(isOpen()).toBe(false);
  }

  // The sums are growing, showing and returning. Reduced motion drops the first and the last,
  // which leaves only the 2000 of the photo.
  it.each([
    ["a photo", false, false, 350 + 2000 + 350],
    ["a video that never gets ready", true, false, 350 + 10_000 + 350],
    ["a video as a photo, at once, under reduced motion", true, true, 2000],
  ])("shows %s and returns", async (_, hasVideo, reduceMotion, ms) => {
    useDevicePerformanceStore.setState({ reduceMotion });
    show(hasVideo);
    tap();
    await expectToCloseAfter(ms);
  });

  it("returns when the video has faded out", async () => {
    show(true);
    tap();
    await playToItsEnd();
    // The video fades out for 600, and only then does the window take 350 to return.
    await expectToCloseAfter(600 + 350);
  });

  it("returns at a tap on the open window, and opens again", async () => {
    show(false);
    tap();
    // Longer than the 350 of the growth, since a tap on a window that is still growing is ignored.
    await pass(400);
    tap("Закрыть");
    await expectToCloseAfter(350);
    tap();
    await pass(10);
    expect(isOpen()).toBe(true);
  });

  it("places a hero's satellite once the hero is measured", async () => {
    show(false, false);
    // Without a measured box there is no place for the satellite, so it is not rendered at all.
    expect(screen.queryByRole("button")).toBeNull();
    t.layout("mood-hero", { x: 0, y: 0, width: 300, height: 400 });
    // An avatar of 56 has a satellite of 26 that hangs over by 4, so its top is 400 - 26 + 4 =
    // 378.
    expect(screen.getByRole("button").style.top).toBe("378px");
    await pass(10);
  });
});

describe("the mood's video", () => {
  function show() {
    const onPlaybackEnd = vi.fn();
    renderThemed(<MoodHeroMedia userId="u" mood={MOOD} size={100} onPlaybackEnd={onPlaybackEnd} />);
    return onPlaybackEnd;
  }

  it("plays again at a tap, and reports each whole play", async () => {
    const onPlaybackEnd = show();
    await playToItsEnd();
    // Outlasts the fade of 600, after which the play counts as whole.
    await pass(700);
    tap();
    await playToItsEnd();
    await pass(700);
    expect(onPlaybackEnd).toHaveBeenCalledTimes(2);
  });

  it.each([
    ["the app leaving the foreground", () => t.appState.set("inactive")],
    ["a player error", () => t.video.fire("video", "onError")],
    ["a tap that starts it again", tap],
  ])("reports no end when its fade is cut short by %s", async (_, interrupt) => {
    const onPlaybackEnd = show();
    await playToItsEnd();
    // Halfway through the fade of 600. The 1000 that follow would be enough to finish it if it
    // were still running.
    await pass(300);
    interrupt();
    await pass(1000);
    expect(onPlaybackEnd).not.toHaveBeenCalled();
  });
});
