/*
 * Checks the chats page and the premium page as a user meets them, by role and by the Russian text
 * on screen. The backup's state is put straight into its store, and the premium hook is replaced
 * by a fixed view, so no test here scripts a server's answer.
 */
import { screen } from "@testing-library/react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { resetShell, settle } from "../../../tests/support/shellState";
import type { PremiumView } from "../../profile/payments/premiumView";
import * as premiumHook from "../../profile/payments/usePremium";
import { useBackupStore } from "../../security/backup/backupStore";
import { SettingsChatsScreen } from "./SettingsChatsScreen";
import { SettingsPremiumScreen } from "./SettingsPremiumScreen";

beforeEach(resetShell);

it("the chats page switches the saving to the gallery, and leads to the backup", async () => {
  const { route } = renderScreen(SettingsChatsScreen, { routes: { Backup: null } });

  // Asking for a checked switch also proves that saving to the gallery is on after a reset.
  await settle(() => screen.getByRole("switch", { checked: true }).click());
  expect(screen.getByRole("switch").getAttribute("aria-checked")).toBe("false");
  await settle(() => screen.getByRole("button", { name: "Резервная копия чатов" }).click());
  expect(route().name).toBe("Backup");
});

// Before any answer the row must not claim that there are no backups, since unknown and empty are
// different states.
it("the backup's row says that there is none only once the server has said so", async () => {
  renderScreen(SettingsChatsScreen);
  expect(screen.queryByText("Копий пока нет")).toBeNull();
  await settle(() => useBackupStore.getState().setRemote({ type: "backup.backupEmpty" }));
  screen.getByText("Копий пока нет");
});

it("the backup's row says when backups wait for the user", async () => {
  renderScreen(SettingsChatsScreen);
  await settle(() => useBackupStore.getState().setPinNeeded("protect"));
  screen.getByText(/Введите PIN Zuna, чтобы защитить копию/);
});

describe("the premium page", () => {
  const HINT = "Тариф и оплата — в личном кабинете.";

  // Starts from a visible, inactive premium without any action, so each case names only the fields
  // it changes.
  function open(view: Partial<PremiumView>, busy = false) {
    const openCabinet = vi.fn(async () => undefined);
    const premium = {
      view: {
        visible: true,
        active: false,
        validUntilMs: null,
        sourceKey: null,
        action: null,
        unsupported: false,
        ...view,
      },
      busy,
      openCabinet,
    };
    // The screen must call the hook through its module for this spy to take effect, and the spy
    // must be in place before rendering.
    vi.spyOn(premiumHook, "usePremium").mockReturnValue(premium);
    return { ...renderScreen(SettingsPremiumScreen), openCabinet };
  }

  // The whole text of the page is compared, so an empty addition proves that neither a button nor
  // the hint is drawn.
  it.each<[Partial<PremiumView>, string]>([
    [{ action: "connect" }, `Подключить${HINT}`],
    [{ action: "extend", sourceKey: "premium.source.admin" }, `Выдан администрациейПродлить${HINT}`],
    [{}, ""],
    [{ unsupported: true }, "Оплата недоступна в этой версии приложения"],
  ])("for %j adds to the status: %j", (view, text) => {
    expect(open(view).container.textContent).toBe(`Zuna PremiumНе подключён${text}`);
  });

  // The button stays on the page while busy, but a press on it must not reach openCabinet.
  it.each([
    [false, 1],
    [true, 0],
  ])("while busy: %s, a press opens the cabinet %i times", async (busy, times) => {
    const { openCabinet } = open({ action: "connect" }, busy);
    await settle(() => screen.getByTestId("premium-open-cabinet").click());
    expect(openCabinet).toHaveBeenCalledTimes(times);
  });
});
