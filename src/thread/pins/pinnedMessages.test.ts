/*
 * Exercises the pinned-message operations on an in-memory device: a state object, a Map for the
 * disk and mocked API calls. Several cases turn on timing: they hold back a server answer while an
 * update, a resync or a sign-out happens, then compare what is shown with what is stored. Each
 * test builds its own device.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import type { PinnedMessage } from "../../chatdata/conversations/pinnedMessage";
import { beginStay, endStay } from "../../session/account/stay";
import { createPinnedMessages, type PinsByConversation } from "./pinnedMessages";

/**
 * One second after the epoch, so the server's text equals the 1000 milliseconds in pin().
 */
const PINNED_AT = "1970-01-01T00:00:01Z";
const target = (msgId: string) => ({ senderId: "anna", msgId });
const pin = (msgId: string): PinnedMessage => ({
  ...target(msgId),
  scope: "all",
  pinnedById: "",
  pinnedAt: 1000,
});
const pinning = (msgId: string) => ({ ...target(msgId), scope: "all", pin: pin(msgId) }) as const;
/**
 * The server's shape carries times as ISO text, while stored pins hold numbers.
 */
const listOf = (...ids: string[]) => ({
  data: { pins: ids.map((id) => ({ ...pin(id), pinnedAt: PINNED_AT })) },
});

/**
 * Builds the operations over fakes. A given copy is put on disk under the chat's key, as if saved
 * earlier; without one the disk starts empty.
 */
function device(copy?: string) {
  const state: PinsByConversation = { pins: {} };
  const disk = new Map(copy ? [["pins:chat", copy]] : []);
  // Default answers, which a test may override. The id "server" tells an assertion where a list
  // came from.
  const api = {
    getPinnedMessages: vi.fn().mockResolvedValue(listOf("server")),
    updatePinnedMessage: vi.fn().mockResolvedValue({ data: { pinnedAt: PINNED_AT } }),
  };
  const operations = createPinnedMessages({
    get: () => state,
    set: (next) => Object.assign(state, next),
    kv: {
      get: async (key) => disk.get(key) ?? null,
      set: async (key, text) => disk.set(key, text),
      remove: async (key) => disk.delete(key),
      removeByPrefix: async () => disk.clear(),
    },
    api,
  });
  const idsOf = (pins?: PinnedMessage[]) => pins?.map(({ msgId }) => msgId);
  return {
    ...operations,
    api,
    // Empties memory alone and leaves the disk as it is.
    forget: () => Object.assign(state, { pins: {} }),
    // Undefined means that no list is held for the chat, which differs from an empty one.
    shown: () => idsOf(state.pins.chat),
    // A missing entry parses to null, so this also gives undefined.
    stored: () => idsOf(JSON.parse(disk.get("pins:chat") ?? "null")),
  };
}

beforeEach(() => {
  // The sign-out case ends the stay, so every test begins a new one.
  beginStay("me");
  vi.spyOn(console, "warn").mockImplementation(() => {});
});

describe("loading", () => {
  it.each([
    ["takes the copy, less its damaged entries", JSON.stringify([pin("copy"), target("timeless")]), "copy"],
    ["asks the server when there is no copy", undefined, "server"],
    ["replaces a copy that is no list", "{}", "server"],
  ])("%s", async (_, copy, source) => {
    const pins = device(copy);
    await pins.load("chat");
    expect(pins.shown()).toEqual([source]);
    // The disk has to agree with memory, which shows that a fetched list is written back.
    expect(pins.stored()?.[0]).toBe(source);
  });

  it("never asks about a draft, and asks again after a failure", async () => {
    const pins = device();
    pins.api.getPinnedMessages.mockRejectedValueOnce(new Error("offline"));
    // If a draft did ask the server, it would use up the single failure and reject here.
    await pins.load("draft:anna");
    await expect(pins.load("chat")).rejects.toThrow("offline");
    // A failed load leaves no list behind, not even an empty one.
    expect(pins.shown()).toBeUndefined();
    await pins.load("chat");
    expect(pins.shown()).toEqual(["server"]);
  });

  type Device = ReturnType<typeof device>;
  it.each([
    ["an update", (pins: Device) => pins.apply("chat", pinning("server")), ["server"]],
    ["a resync", (pins: Device) => pins.invalidateAll(), ["server"]],
    ["another chat's update", (pins: Device) => pins.apply("other", pinning("x")), ["early"]],
    ["a sign-out", endStay, undefined],
  ])("keeps no outdated answer when %s comes meanwhile", async (_, meanwhile, kept) => {
    const pins = device();
    const answer = later<unknown>();
    // Only the first request is held open; a second would get the default list. "early" at the end
    // therefore means that the first answer was kept, which is right only when another chat was
    // updated.
    pins.api.getPinnedMessages.mockReturnValueOnce(answer.promise);
    const loading = pins.load("chat");
    // Waits until the request is out, so the event falls between question and answer.
    await vi.waitFor(() => expect(pins.api.getPinnedMessages).toHaveBeenCalled());
    await meanwhile(pins);
    answer.resolve(listOf("early"));
    // Accepts either outcome of the load, since only the final state counts here.
    await Promise.allSettled([loading]);
    expect([pins.shown(), pins.stored()]).toEqual([kept, kept]);
  });

  it("passes over a copy that an update overtook while it was read", async () => {
    const pins = device(JSON.stringify([pin("copy")]));
    const loading = pins.load("chat");
    // Runs before the pending disk read can resolve, so the copy is outdated by the time it
    // arrives.
    pins.apply("chat", pinning("server"));
    await loading;
    expect(pins.shown()).toEqual(["server"]);
  });
});

describe("changing", () => {
  it("follows the server's answer, in memory and on disk", async () => {
    const pins = device();
    await pins.load("chat");
    await pins.setPinned("chat", target("new"), "self", true);
    expect(pins.stored()).toEqual(["new", "server"]);
    // From here the answers carry no pinnedAt, and the "server" pin leaves the list.
    pins.api.updatePinnedMessage.mockResolvedValue({ data: {} });
    await pins.changePins("chat", target("server"), ["all"], true);
    // The pin on "new" has the scope "self", so a change to "all" leaves it in place.
    await pins.changePins("chat", target("new"), ["all"], false);
    expect([pins.shown(), pins.stored()]).toEqual([["new"], ["new"]]);
  });

  it("takes no news back when the server's answer is late", async () => {
    const pins = device();
    await pins.load("chat");
    const answer = later<unknown>();
    pins.api.updatePinnedMessage.mockReturnValueOnce(answer.promise);
    const pinned = pins.setPinned("chat", target("new"), "all", true);
    // The pin and then its removal arrive as updates while the request still waits. The late
    // answer reports a pin that is already gone, so it must not bring "new" back.
    pins.apply("chat", pinning("new"));
    pins.apply("chat", { ...pinning("new"), pin: null });
    answer.resolve({ data: { pinnedAt: PINNED_AT } });
    await pinned;
    expect(pins.shown()).toEqual(["server"]);
  });

  it("stops at the first scope that fails", async () => {
    const pins = device();
    // Only the first call would fail, so the count below proves that the second scope was not
    // tried.
    pins.api.updatePinnedMessage.mockRejectedValueOnce(new Error("refused"));
    await expect(pins.changePins("chat", target("m"), ["self", "all"], false)).rejects.toThrow("refused");
    expect(pins.api.updatePinnedMessage).toHaveBeenCalledOnce();
  });

  it("keeps the copy over a sign-out, and drops it at an update that it cannot follow", async () => {
    const pins = device();
    await pins.load("chat");
    pins.forget();
    expect(pins.stored()).toEqual(["server"]);
    // With no list in memory there is nothing to apply the change to. The copy lacks "new", so
    // keeping it would let a later load show an outdated list.
    pins.apply("chat", pinning("new"));
    expect([pins.shown(), pins.stored()]).toEqual([undefined, undefined]);
  });
});
