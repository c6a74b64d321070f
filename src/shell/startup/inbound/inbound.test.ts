/*
 * Exercises how the app takes in things from outside: files and text shared by another app, and
 * links that report a return from a payment. The share tests place a fake native module and fake
 * files on the test platform, run the real intake code, and then read the draft store, the pending
 * navigation target and the alerts. Stores outlive a single test, so the draft, the target and the
 * limits are set again before each share test.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { cacheDir, readText } from "../../../platform/files";
import { testPlatform } from "../../../platform/testing";
import { onPaymentSignal } from "../../../profile/payments/paymentSignals";
import { usePendingNavStore } from "../../../routes/pendingNavigation";
import { useLimitsStore } from "../../../session/account/limitsStore";
import { useShareDraftStore } from "../../../thread/composer/shareDraftStore";
import type { AccountLimits } from "../../../wire/account";
import { startPaymentReturnListener } from "./paymentReturn";
import type { SharedItem } from "./sharedItems";
import { consumeShareIntent, initShareIntent } from "./shareIntent";

beforeEach(() => {
  testPlatform.reset();
  // Every request gets an empty success, so the refreshes that a payment link sets off have
  // something to answer them.
  testPlatform.http.answer(() => ({ status: 200, data: {} }));
});

describe("a share from another app", () => {
  const draft = () => useShareDraftStore.getState().draft ?? undefined;

  beforeEach(() => {
    useShareDraftStore.getState().clear();
    usePendingNavStore.getState().clear();
    // With a limit of 100 bytes, an item that states a size of 101 is too large. Items without a
    // size are let through whatever their length.
    useLimitsStore.setState({ limits: { chatMediaMaxBytes: 100 } as AccountLimits });
  });

  function share(waiting: { text?: string; items?: SharedItem[] } | null) {
    const native = { consumePendingShare: vi.fn(async () => waiting), clearShared: vi.fn(async () => {}) };
    testPlatform.native.set("ShareIntent", native);
    return native;
  }

  function item(content: string, changes: Partial<SharedItem> = {}): SharedItem {
    // The content doubles as the file's name on disk, so two items with different contents have
    // different sources even when they state the same fileName.
    const path = `${cacheDir}/other-app/${content}`;
    testPlatform.files.put(path, content);
    return { uri: `file://${path}`, mime: "image/png", ...changes };
  }

  const unreadable = { uri: `file://${cacheDir}/gone`, mime: "image/png" };

  it("reaches the picker with a copy of each file, whatever the files are called", async () => {
    // Both items state this one name, and it contains a step to the parent folder. Reading "one"
    // and "two" back below proves that neither copy overwrote the other.
    const fileName = "../photo.png";
    share({
      text: " look ",
      items: [item("one", { fileName }), item("two", { fileName, mime: "image/gif" })],
    });
    await consumeShareIntent();

    const attachments = await draft()!.attachments;
    expect(draft()?.text).toBe("look");
    expect(attachments).toMatchObject([
      { mediaKind: "photo", fileName },
      { mediaKind: "file", fileName },
    ]);
    expect(await Promise.all(attachments.map(({ srcPath }) => readText(srcPath)))).toEqual(["one", "two"]);
    expect(usePendingNavStore.getState().target).toEqual({ kind: "sharePicker" });
  });

  it("goes on without what is too large or unreadable, with one alert for each kind", async () => {
    const large = item("large", { size: 101 });
    // The large and the unreadable item each come twice, yet the array of alerts must have exactly
    // two entries: one for size, one for copying.
    const native = share({
      items: [large, unreadable, item("clip", { mime: "video/mp4" }), large, unreadable],
    });
    await consumeShareIntent();

    expect(await draft()?.attachments).toMatchObject([{ mediaKind: "video", fileName: undefined }]);
    expect(testPlatform.alerts.shown).toMatchObject([
      { message: "Файл слишком большой — уменьшите или выберите другой" },
      { message: "Не удалось получить файл из другого приложения" },
    ]);
    expect(native.clearShared).toHaveBeenCalledOnce();
  });

  it("opens nothing when nothing usable is in it", async () => {
    // The text trims to nothing and the only file is over the limit, so the intake returns before
    // it sets a draft or a target, but still clears the native share.
    const native = share({ text: " \n", items: [item("large", { size: 101 })] });
    await consumeShareIntent();
    expect([draft(), usePendingNavStore.getState().target]).toEqual([undefined, undefined]);
    expect(native.clearShared).toHaveBeenCalledOnce();
  });

  it("takes back its draft when no file could be copied, but not a newer one", async () => {
    share({ items: [unreadable] });
    await consumeShareIntent();
    expect(draft()).toBeUndefined();

    // clearShared runs after the copying and before the attachments promise resolves. The newer
    // draft is thus already in the store when the intake decides whether to remove its own.
    share({ items: [unreadable] }).clearShared.mockImplementation(async () => {
      useShareDraftStore.getState().set({ text: "newer", fileCount: 0, attachments: Promise.resolve([]) });
    });
    await consumeShareIntent();
    expect(draft()?.text).toBe("newer");
  });

  it("is looked for at the start, in the foreground and on the share link, until that is stopped", () => {
    const native = share(null);
    const stop = initShareIntent();
    const nudge = () => {
      testPlatform.appState.set("background");
      testPlatform.appState.set("active");
      testPlatform.links.open("zuna://share?from=gallery");
      testPlatform.links.open("zuna://other");
    };
    nudge();
    stop();
    nudge();
    // One call at the start, one for the return to the foreground and one for the share link. The
    // other link adds none, nor does the second nudge after the stop.
    expect(native.consumePendingShare).toHaveBeenCalledTimes(3);
  });
});

it.each([
  ["zuna://payment", 1],
  ["zuna://payment/?id=7", 1],
  ["zuna://payment#done", 1],
  ["zuna://payments", 0],
  ["zuna://payment/done", 0],
  ["zuna://u/anna?next=zuna://payment", 0],
])("the link %s signals a payment %i times", (link, times) => {
  const listener = vi.fn();
  const stopListening = onPaymentSignal(listener);
  const stop = startPaymentReturnListener();
  testPlatform.links.open(link);
  stop();
  stopListening();
  expect(listener).toHaveBeenCalledTimes(times);
});
