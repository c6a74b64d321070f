/*
 * Renders the start-up card, the update gate and the contacts card with the app's stores and a
 * test platform, then checks what the user sees and what each answer does. Starting states go
 * straight into the stores or into key-value storage, and changes are awaited through settle
 * before the result is checked. Texts are looked up in Russian, so rewording a translation can
 * break a test.
 */
import { screen } from "@testing-library/react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { resetShell, settle } from "../../../tests/support/shellState";
import { confirmContactsDisclosure } from "../../chats/phoneBook/disclosure";
import { setItem } from "../../platform/keyValueStore";
import { testPlatform } from "../../platform/testing";
import { useBootstrapStore } from "../../session/account/bootstrapStore";
import type { AppConfig } from "../../session/config/appConfig";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { useUpdateStore } from "../../session/config/updateStore";
import { BootstrapScreen } from "./BootstrapScreen";
import { ContactsDisclosureHost } from "./ContactsDisclosureHost";
import { UpdateGate } from "./UpdateGate";

beforeEach(resetShell);

/**
 * The query returns null for a missing text instead of throwing, so it can also prove absence.
 */
const shows = (text: string | RegExp) => screen.queryByText(text) !== null;
/**
 * Throws when no such button exists, so a press also checks that the button is offered.
 */
const press = (name: string) => settle(() => screen.getByRole("button", { name }).click());

it("the bootstrap's card tells how the required steps stand, and offers a way on once they stall", async () => {
  // Four steps are required and three of them are over, two failed and one skipped: 100 * 3 / 4
  // gives the 75 expected below. The pending step is optional and does not count. The empty error
  // checks the fallback wording, and the other is shown as it stands.
  useBootstrapStore.setState({
    phase: "running",
    steps: {
      migrations: { status: "failed", required: true, error: "" },
      config: { status: "failed", required: true, error: "timeout" },
      keys: { status: "skipped", required: true },
      chats: { status: "running", required: true },
      avatars: { status: "pending", required: false },
    },
  });
  renderThemed(<BootstrapScreen />);
  expect(
    screen.getByRole("progressbar", { name: "Подготовка приложения" }).getAttribute("aria-valuenow"),
  ).toBe("75");
  // The pattern is tied to the end of the card: the last two rows carry no note, and no buttons
  // follow them yet.
  expect(screen.getByRole("dialog").textContent).toMatch(
    /Обновление данныхне удалосьНастройкиtimeoutКлючи шифрованияпропущеноЧатыАватары$/,
  );

  // Marking the stall is what brings out the buttons. Going on offline ends in the ready phase
  // although required steps have failed.
  await settle(useBootstrapStore.getState().markStalled);
  await press("Войти офлайн");
  expect(useBootstrapStore.getState().phase).toBe("ready");
});

describe("the update gate", () => {
  const DAY_MS = 24 * 3_600_000;
  const [SOFT, FORCED] = ["Доступна новая версия", "Нужно обновить приложение"];
  const storeUrl = "https://store.zuna.test";

  // Both limits start at 0, and the computed key comes last, so it raises just the chosen one to
  // 1e9. The cast is needed because only the update part of the config is given.
  function demand(limit: "minBuild" | "recommendedBuild") {
    const update = { minBuild: 0, recommendedBuild: 0, storeUrl, [limit]: 1e9 };
    useAppConfigStore.setState({ config: { update } as unknown as AppConfig });
  }

  it.each([
    [2, false],
    [3, true],
  ])("%i days after the last prompt, prompts again: %s", async (days, prompts) => {
    demand("recommendedBuild");
    // Written to storage and not to the store, so the gate has to hydrate before it can decide.
    // Two days make 172,800,000 ms, which is still too soon; three days are enough.
    await setItem("app.update.softShownAt", String(Date.now() - days * DAY_MS));
    await settle(() => renderThemed(<UpdateGate />));
    expect(shows(SOFT)).toBe(prompts);
  });

  it("keeps the prompt open with an error until the store has opened, and then stays quiet", async () => {
    // Only the first call fails; later ones return undefined, which counts as opened.
    const openStorePage = vi.fn().mockRejectedValueOnce(new Error("no store"));
    testPlatform.native.set("StoreBridge", { openStorePage });
    demand("recommendedBuild");
    await settle(() => renderThemed(<UpdateGate />));

    await press("Обновить");
    expect(shows(/Не удалось открыть магазин/)).toBe(true);
    await press("Обновить");
    expect(openStorePage).toHaveBeenLastCalledWith(storeUrl);
    // Sets a new config object with the same demand, to show that the recorded opening keeps the
    // prompt from coming back.
    await settle(() => demand("recommendedBuild"));
    // A closed window stays in the page until its fade ends, which here it never does.
    for (const faded of document.querySelectorAll("div")) {
      await settle(() => faded.dispatchEvent(new Event("animationend", { bubbles: true })));
    }
    expect(shows(SOFT)).toBe(false);
  });

  it.each([
    ["recommendedBuild", SOFT],
    ["minBuild", FORCED],
  ] as const)("lets a call end before it speaks of the %s", async (limit, title) => {
    demand(limit);
    // The same gate stays mounted and is rendered again without the call, so the demand has to
    // come through by itself.
    const { rerender } = renderThemed(<UpdateGate callBusy />);
    await settle();
    expect(shows(title)).toBe(false);
    await settle(() => rerender(<UpdateGate />));
    expect(shows(title)).toBe(true);
  });

  it("outlasts the back key, and lifts the block when the server takes it back", async () => {
    // Here the block comes from a noted refusal and not from a limit in the config.
    useUpdateStore.getState().noteUpgradeRequired({ storeUrl, minBuild: 0 });
    await settle(() => renderThemed(<UpdateGate />));
    await settle(testPlatform.back);
    expect(shows(FORCED)).toBe(true);

    testPlatform.http.answer(() => ({ status: 200, data: {} }));
    // Leaves the foreground first, so that becoming active counts as a return and triggers the
    // reload.
    testPlatform.appState.set("background");
    await settle(() => testPlatform.appState.set("active"));
    // Polls, because the gate starts the reload without waiting for it.
    await vi.waitFor(() => expect(shows(FORCED)).toBe(false));
  });
});

it("the contacts card takes all but its main button for a no, and the back key only while it shows", async () => {
  renderThemed(<ContactsDisclosureHost />);
  // No card is showing, so no listener takes the key.
  expect(testPlatform.back()).toBe(false);

  async function answerBy(act: () => unknown) {
    // Kept as a promise: it settles only after the card is answered, so awaiting it here would
    // block the act that answers it.
    const answer = confirmContactsDisclosure("denied", true);
    await screen.findByText("Доступ к контактам");
    await settle(act);
    return answer;
  }
  expect(await answerBy(() => screen.getByText("Не сейчас").click())).toBe(false);
  expect(await answerBy(() => screen.getByTestId("backdrop").click())).toBe(false);
  // The inner check shows that the card took the key, the outer one that this counted as a no.
  expect(await answerBy(() => expect(testPlatform.back()).toBe(true))).toBe(false);
  expect(await answerBy(() => screen.getByText("Продолжить").click())).toBe(true);
});
