/*
 * Runs the hook inside a bare screen, with scripted answers from the server, and reads its result
 * after each step. The first test walks one list through paging, unblocking and a change made
 * elsewhere; the second covers a list that cannot be read at first.
 */
import { act } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { fullUser } from "../../../tests/support/scriptedPhone";
import { announceConnection } from "../../foundation/onReturn";
import { testPlatform } from "../../platform/testing";
import { contactActions } from "../actions/contactActions";
import { contactsApi } from "../contacts/contactsApi";
import { useContactsStore } from "../contacts/contactsStore";
import { useBlockedUsers } from "./useBlockedUsers";

/**
 * Replaced at every render. The steps must take their functions from it afresh, since an older
 * `loadMore` would still see the older list.
 */
let list: ReturnType<typeof useBlockedUsers>;

function Screen() {
  list = useBlockedUsers();
  return null;
}

function page(ids: string[], nextOffsetDate?: string) {
  const users = ids.map((id) => fullUser(id).user);
  // Without `nextOffsetDate` the page is the last one.
  return { status: 200, headers: {}, data: { users, count: 3, nextOffsetDate, nextOffsetId: ids.at(-1) } };
}

it("pages through failures and repeats, and follows blocks that are made elsewhere", async () => {
  // Answers in the order of the calls: the first page, a failed second one, the same page again,
  // and "gleb" for whatever is read later.
  const getBlocked = vi
    .spyOn(contactsApi, "getBlocked")
    .mockResolvedValueOnce(page(["anna", "boris"], "monday"))
    .mockRejectedValueOnce(new Error())
    .mockResolvedValueOnce(page(["boris", "vera"]))
    .mockResolvedValue(page(["gleb"]));
  vi.spyOn(contactActions, "unblock").mockRejectedValueOnce(new Error()).mockResolvedValue();
  const listedAfter = async (step: () => unknown) => {
    // `act` waits for the step and for the renders it causes, so the ids are read from the settled
    // list.
    await act(async () => void (await step()));
    return list.users?.map(({ id }) => id).join(" ");
  };

  expect(await listedAfter(() => renderScreen(Screen))).toBe("anna boris");
  expect(await listedAfter(list.loadMore)).toBe("anna boris");
  // The retry brings boris again, and he is listed once.
  expect(await listedAfter(list.loadMore)).toBe("anna boris vera");
  // The last page has been read, so no request goes out; otherwise gleb would have been added.
  expect(await listedAfter(list.loadMore)).toBe("anna boris vera");
  expect(getBlocked).toHaveBeenLastCalledWith({ offsetDate: "monday", offsetId: "boris" });

  expect(await listedAfter(() => list.unblock("boris"))).toBe("anna boris vera");
  expect(await listedAfter(() => list.unblock("boris"))).toBe("anna vera");
  // A new revision reads the first page again and replaces everything held, not just the missing
  // rows.
  expect(await listedAfter(useContactsStore.getState().markBlockedStale)).toBe("gleb");
  // One alert for the failed page and one for the first unblocking. The successful steps add none.
  expect(testPlatform.alerts.shown.map(({ message }) => message)).toEqual([
    "Не удалось загрузить страницу",
    "Не удалось разблокировать",
  ]);
});

it("claims nothing until the list could be read, and reads it when the connection is back", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const getBlocked = vi.spyOn(contactsApi, "getBlocked").mockRejectedValue(new Error("offline"));
  await act(async () => void renderScreen(Screen));
  // Undefined and not an empty array: the screen must not say that nobody is blocked.
  expect(list).toMatchObject({ loading: false, users: undefined });
  getBlocked.mockResolvedValue(page([]));
  // The return of the connection sets off the waiting retry, without a new focus or a pull.
  await act(async () => announceConnection());
  expect(list.users).toEqual([]);
});
