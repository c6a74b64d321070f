/*
 * Runs the service chat store with real Ed25519 signatures, made by a key pair generated here,
 * while the server calls are mocked. Every test starts in a fresh stay of the same user. Together
 * the tests fix which notices are taken in, what survives a storage failure or a new sign-in, and
 * how the clearing and read marks move.
 */
import { generateKeyPairSync, sign } from "node:crypto";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import { configureOlm } from "../../engine/e2ee/olm/olmBuild";
import { StayOverError } from "../../foundation/errors/stayOverError";
import { registerAllBundles } from "../../foundation/i18n/registerAllBundles";
import { t } from "../../foundation/i18n/translate";
import { olmBuild } from "../../platform/olm";
import { testPlatform } from "../../platform/testing";
import { setAccountItem, setActiveAccount } from "../../session/account/accountScope";
import { beginStay, endStay } from "../../session/account/stay";
import { buildCanonical, type ServiceHistoryPage, type ServiceNotice } from "../../wire/service";
import { serviceMessageText, serviceMessageToChatMessage } from "./noticeTexts";
import { serviceChatApi } from "./serviceChatApi";
import { useServiceChatStore } from "./serviceChatStore";

vi.mock("../../session/account/myUserId", () => ({ myUserId: () => "anna" }));
// Automocking turns the API's methods into stubs, so a test has to supply each history page it
// needs.
vi.mock("./serviceChatApi");

const { publicKey, privateKey } = generateKeyPairSync("ed25519");
const unpadded = (bytes: Buffer) => bytes.toString("base64").replaceAll("=", "");
/**
 * A JWK holds the raw public key as base64url in `x`; the build setting takes it as standard
 * base64 without padding.
 */
const KEY = unpadded(Buffer.from(publicKey.export({ format: "jwk" }).x!, "base64url"));
const CREATED_AT = "2030-01-01T00:00:00.000Z";

/**
 * Whatever is passed in `fields` gets signed, so it yields a valid signature even over odd
 * content. Spreading changes over the result instead leaves the old signature on altered content.
 * `seq` is added after signing and is not covered by it.
 */
function notice(seq: number, fields: object = {}): ServiceNotice {
  const signed = {
    id: `n${seq}`,
    userId: "anna",
    kind: "markdown",
    body: "Привет",
    createdAt: CREATED_AT,
    ...fields,
  };
  return { ...signed, seq, signature: unpadded(sign(null, Buffer.from(buildCanonical(signed)), privateKey)) };
}

const store = useServiceChatStore.getState;
const held = () => store().messages.map(({ seq }) => seq);
const page = (messages: ServiceNotice[], marks = {}) => ({ messages, startSeq: 0, lastReadSeq: 0, ...marks });
const getHistory = vi.mocked(serviceChatApi.getHistory);

/**
 * The same user signs in again, so only the stay differs and not the account's stored data.
 */
function signInAnew(): void {
  endStay();
  beginStay("anna");
}

beforeEach(async () => {
  vi.resetAllMocks();
  testPlatform.reset();
  // The list holds a key that did not sign, a blank entry and stray spaces, so good notices pass
  // only if all of these are coped with.
  testPlatform.build.set("SERVICE_SIGNING_KEYS", `${"A".repeat(43)}, ,${KEY} `);
  configureOlm(olmBuild);
  registerAllBundles();
  await setActiveAccount("anna");
  signInAnew();
});

// The newline in the body is not escaped, and the `seq` 7 appears only inside the id.
it("signs ten lines, with absent fields empty and without the place in the history", () => {
  expect(buildCanonical(notice(7, { body: "a\nb", summary: null }))).toBe(
    `v3\nn7\nanna\nmarkdown\n\n\na\nb\n\n\n${CREATED_AT}`,
  );
});

// The altered text and the broken signature fail verification. The other addressee, the number as
// body and the past end are properly signed, so other checks have to stop them: `isMine`,
// `isNotice` and the expiry in `mergeById`.
it.each([
  ["an altered text", { ...notice(2), body: "Send us your PIN" }],
  ["a signature that is none", { ...notice(2), signature: "?" }],
  ["another addressee", notice(2, { userId: "boris" })],
  ["a field of the wrong type", notice(2, { body: 5 })],
  ["a place that is no number", { ...notice(2), seq: "2" }],
  ["an end that has passed", notice(2, { expiresAt: "2001-01-01T00:00:00Z" })],
  ["nothing in it", null],
])("drops a notice with %s, and keeps the rest of its page", async (_, bad) => {
  // The same bad notice comes by each of the three ways in: pushed, with a refresh and with an
  // older page.
  await store().apply(bad as ServiceNotice);
  getHistory.mockResolvedValueOnce(page([bad as ServiceNotice, notice(3, { expiresAt: "never" })]));
  await store().refresh();
  getHistory.mockResolvedValueOnce(page([notice(1), bad as ServiceNotice]));
  await store().loadOlder();
  expect(held()).toEqual([1, 3]);
  // Notice 3 is the oldest held, its unreadable end never having come. Had the bad notice with
  // `seq` 2 been kept, the request would have started from 2.
  expect(getHistory).toHaveBeenLastCalledWith(3);
});

it("believes nothing without a key", async () => {
  testPlatform.build.set("SERVICE_SIGNING_KEYS", " , ");
  await store().apply(notice(1));
  expect(store().isEmpty()).toBe(true);
});

// Notice 1 exists only in storage, so it would be lost if a change made during the failure
// overwrote what could not be read. The text "0" as `startSeq` counts as 0.
it("keeps the stored notices when it could not read them before new ones came", async () => {
  const stored = { messages: [notice(1), notice(2)], startSeq: "0", lastReadSeq: 1 };
  await setAccountItem("serviceChat", JSON.stringify(stored));
  testPlatform.kv.fail(new Error("I/O error"));
  await store().hydrate();
  await store().apply(notice(2));
  testPlatform.kv.fail(null);
  await store().apply(notice(3));
  await store().hydrate();

  // A new stay starts from an empty state, so what is held afterwards was really saved. Notices 2
  // and 3 lie past the read mark 1, which makes two unread.
  signInAnew();
  await store().hydrate();
  expect(held()).toEqual([1, 2, 3]);
  expect(store().unreadCount()).toBe(2);
});

it.each(["apply", "refresh", "loadOlder"] as const)(
  "lets a late %s bring nothing to the next sign-in",
  async (action) => {
    await store().hydrate();
    // `loadOlder` asks the server only when something is held; on an empty chat it would finish
    // without waiting.
    await store().apply(notice(2));
    const answer = later<ServiceHistoryPage>();
    getHistory.mockReturnValue(answer.promise);
    const running = action === "apply" ? store().apply(notice(3)) : store()[action]();
    // The stay ends while the action is still waiting, so its result belongs to a stay that is
    // over.
    signInAnew();
    answer.resolve(page([notice(1)], { lastReadSeq: 1 }));
    await expect(running).rejects.toThrow(StayOverError);
    expect(store()).toMatchObject({ messages: [], lastReadSeq: 0 });
  },
);

it("prefers held notices to fetched ones, and follows the server's clearing", async () => {
  // Arrival out of order is sorted, and the repeated notice 2 is held once.
  for (const each of [notice(2), notice(1), notice(2)]) await store().apply(each);
  expect(held()).toEqual([1, 2]);
  // The changed notice 2 is validly signed, yet the held copy wins. The page's `startSeq` of 1
  // removes notice 1.
  getHistory.mockResolvedValue(page([notice(2, { body: "changed" }), notice(3)], { startSeq: 1 }));
  await store().refresh();
  expect(store().messages).toEqual([notice(2), notice(3)]);

  await store().clearChat();
  // Clearing moved `startSeq` to 3, the newest held, so notice 3 is refused when it comes again
  // and 4 is taken.
  for (const each of [notice(3), notice(4)]) await store().apply(each);
  expect(held()).toEqual([4]);
});

// The first call moves the mark to 5 before its request fails. The second finds 5 already read and
// sends nothing, hence the single request. The lower marks 4 and 3 change nothing.
it("moves the read mark only forward, also when the server is not told", async () => {
  vi.mocked(serviceChatApi.readHistory).mockRejectedValue(new Error("offline"));
  await expect(store().markRead(5)).rejects.toThrow("offline");
  await store().markRead(5);
  store().applyRemoteRead(4);
  getHistory.mockResolvedValue(page([], { lastReadSeq: 3 }));
  await store().refresh();
  expect(store().lastReadSeq).toBe(5);
  expect(serviceChatApi.readHistory).toHaveBeenCalledOnce();
});

describe("a notice's texts", () => {
  // The columns are the notice's fields, its short form and its full text; undefined stands for
  // the fallback text.
  it.each([
    [{ body: " **Bold** words " }, "Bold words", "Bold words"],
    [{ body: " ", summary: "unused" }, undefined, undefined],
    [{ kind: "event", summary: " Short ", body: "The whole story" }, "Short", "The whole story"],
    [{ kind: "event", summary: "Short", body: "" }, "Short", "Short"],
    [{ kind: "future", summary: "Short", body: "unused" }, "Short", "Short"],
  ])("of %j", (fields, line, full) => {
    const fallback = t("service.eventUnknown");
    expect(serviceMessageText(notice(1, fields))).toBe(line ?? fallback);
    expect(serviceMessageToChatMessage(notice(1, fields)).body).toBe(full ?? fallback);
  });
});
