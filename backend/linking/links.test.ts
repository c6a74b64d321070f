/*
 * Plays the tablet, the phone and a stranger through device linking, the transfer of history and
 * the console sign-in. Each test starts with a newly signed-up alice. The helpers build on one
 * another: showCode goes as far as the phone looking up the request, linkTablet adds the
 * acceptance and the collected session, and upload stores an archive without announcing it. Time
 * passes through backend.shiftClock, whose argument is the distance from the real time and not a
 * further step.
 */
import { beforeEach, describe, expect, it } from "vitest";
import {
  addTablet,
  apiOf,
  backendPerTest,
  type Person,
  personOf,
  refreshed,
  signUp,
} from "../../tests/support/wireClient";
import { DAY_MS, MINUTE_MS } from "../core/time";

const backend = backendPerTest();
const INVALID = { error: "LINK_TOKEN_INVALID" };
let alice: Person;

beforeEach(async () => {
  alice = await signUp(backend, "alice");
});

async function showCode(deviceId = "tablet") {
  const device = {
    deviceId,
    kind: "tablet",
    platform: "android",
    deviceName: "Slate",
    appVersion: "1",
  } as const;
  const link = await apiOf(backend)("auth.exportLinkToken", { ...device, publicKey: "a+b/c" });
  // Has to come before accept, because a link that already belongs to an account can no longer be
  // looked up.
  const { linkId } = await alice.call("account.getLinkRequest", { code: link.code });
  const poll = (secret = link.secret) =>
    apiOf(backend)("auth.importLinkToken", { token: link.token, secret });
  return { ...link, linkId, poll, accept: (by = alice) => by.call("account.acceptLinkToken", { linkId }) };
}

async function linkTablet() {
  const link = await showCode();
  await link.accept();
  const answer = await link.poll();
  // Besides failing early, this narrows the union, so that personOf receives an authorization.
  if (answer.type !== "auth.authorization") throw new Error(answer.type);
  return { ...link, tablet: personOf(backend, answer, "tablet") };
}

async function upload(linkId: string) {
  // The announced size is the length of the body below: "archive" has seven bytes.
  const { uploadUrl } = await alice.call("account.getLinkTransferUploadUrl", { linkId, size: 7 });
  await fetch(uploadUrl, { method: "PUT", body: "archive" });
  return { size: 7, iv: "iv", sha256: "digest", wrappedKey: "sealed" };
}

describe("a link", () => {
  it("gives its session only to the holder of the secret, and again only for a minute", async () => {
    const link = await showCode();
    expect(await link.poll()).toEqual({ type: "auth.linkTokenWaiting" });
    await link.accept();
    // A wrong secret gets the same answer as a link that has run out, and it spoils nothing: the
    // right secret still works on the next line.
    expect(await link.poll("guess")).toEqual({ type: "auth.linkTokenExpired" });
    expect(await link.poll()).toMatchObject({ deviceRole: "linked" });
    expect(await link.poll()).toMatchObject({ deviceRole: "linked" });
    // Exactly a minute is already too late, since the window is compared with a strict less-than.
    await backend.shiftClock(MINUTE_MS);
    expect(await link.poll()).toEqual({ type: "auth.linkTokenExpired" });
  });

  it("is refused to a linked device, to another account, under the phone's own id, and when it is old", async () => {
    // The third link carries the phone's own device id, which acceptLink refuses.
    const [link, late, own] = [await showCode(), await showCode(), await showCode(alice.deviceId)];
    await expect(link.accept(await addTablet(backend, alice))).rejects.toMatchObject({
      error: "DEVICE_NOT_PRIMARY",
    });
    await expect(own.accept()).rejects.toMatchObject(INVALID);

    await link.accept();
    const mallory = await signUp(backend, "mallory");
    await expect(link.accept(mallory)).rejects.toMatchObject(INVALID);
    await expect(
      mallory.call("account.setLinkTransfer", { linkId: link.linkId, transfer: null }),
    ).rejects.toMatchObject(INVALID);

    // The late link was never accepted, so its first two minutes were not renewed and have now run
    // out.
    await backend.shiftClock(2 * MINUTE_MS);
    await expect(late.accept()).rejects.toMatchObject(INVALID);
  });

  it("counts accepted devices towards the limit before they have signed in", async () => {
    // None of the three polls, so they count as accepted links and not yet as devices. A fourth id
    // makes four, one above the limit.
    for (const deviceId of ["a", "b", "c"]) await (await showCode(deviceId)).accept();
    await expect((await showCode("d")).accept()).rejects.toMatchObject({ error: "LINKED_DEVICES_LIMIT" });
  });

  it("lets nobody in once the phone has signed out", async () => {
    const link = await showCode();
    await link.accept();
    // The link is accepted and its time still runs, so the sign-out alone changes the answer.
    await alice.call("auth.logOut");
    expect(await link.poll()).toEqual({ type: "auth.linkTokenExpired" });
  });
});

describe("a linked tablet's history", () => {
  it("is awaited for a day, taken later too, outlives a restart, and is kept for a month", async () => {
    const { linkId, ...link } = await linkTablet();
    let { tablet } = link;
    // Days are counted from the start of the test: 29 and then 30 are one day apart. Both people
    // are refreshed after each jump, because their access tokens do not last that long.
    async function passUntil(day: number) {
      await backend.shiftClock(day * DAY_MS);
      [alice, tablet] = await Promise.all([refreshed(backend, alice), refreshed(backend, tablet)]);
    }
    expect(await alice.call("account.getLinkState", { linkId })).toEqual({
      status: "linked",
      keysReady: false,
    });
    expect(await alice.call("account.getAuthorizations")).toMatchObject([{}, { deviceName: "Slate" }]);
    await tablet.publishKeys();
    expect(await alice.call("account.getLinkState", { linkId })).toMatchObject({ keysReady: true });

    // An upload alone tells the tablet nothing. It goes on waiting until setLinkTransfer names the
    // archive.
    await upload(linkId);
    expect(await tablet.call("account.getLinkTransfer")).toEqual({ type: "account.linkTransferWaiting" });
    // After a day the tablet no longer waits, but the link lives on, which is why the phone can
    // still deliver below.
    await passUntil(1);
    expect(await tablet.call("account.getLinkTransfer")).toEqual({ type: "account.linkTransferNone" });
    const transfer = await upload(linkId);
    await alice.call("account.setLinkTransfer", { linkId, transfer });
    // The transfer must now come from what the backend has stored, not from memory.
    await backend.restart();
    await passUntil(29);
    const ready = await tablet.call("account.getLinkTransfer");
    expect(ready).toMatchObject(transfer);
    expect("downloadUrl" in ready && (await (await fetch(ready.downloadUrl)).text())).toBe("archive");

    await passUntil(30);
    expect(await tablet.call("account.getLinkTransfer")).toEqual({ type: "account.linkTransferNone" });
  });

  it("is not taken once the phone has said that none comes", async () => {
    const { tablet, linkId } = await linkTablet();
    const transfer = await upload(linkId);
    // Here null is a final answer, unlike a transfer that has not been set yet, so the archive
    // uploaded a moment ago can no longer be offered.
    await alice.call("account.setLinkTransfer", { linkId, transfer: null });
    await expect(alice.call("account.setLinkTransfer", { linkId, transfer })).rejects.toMatchObject(INVALID);
    expect(await tablet.call("account.getLinkTransfer")).toEqual({ type: "account.linkTransferNone" });
  });
});

it("lets only an administrator's primary phone into the console, whose page escapes the name", async () => {
  const page = await fetch(`${backend.origin}/console`, { headers: { "user-agent": "Firefox/1" } });
  const code = (await page.text()).match(/ADM-\w{4}-\w{4}/)![0];
  // The request for /console carries no id. fetch follows the redirect, and page.url is the
  // address it ended at.
  const requestId = new URL(page.url).searchParams.get("request")!;
  const accept = ({ call }: Person) => call("account.acceptAdminLogin", { requestId });
  await expect(accept(alice)).rejects.toMatchObject({ error: "ADMIN_ROLE_REQUIRED" });

  // The role belongs to the account, so the tablet added below shares it and is still refused for
  // not being the primary phone.
  await backend.control("user", { userId: alice.userId, role: "Admin" });
  await alice.call("account.updateProfile", { displayName: "<b>Alice" });
  await expect(accept(await addTablet(backend, alice))).rejects.toMatchObject({
    error: "DEVICE_NOT_PRIMARY",
  });
  expect(await alice.call("account.getAdminLoginRequest", { code })).toMatchObject({
    requestId,
    userAgent: "Firefox/1",
  });
  // Approval uses the request up: the page then shows the approver, and the code stops working.
  await accept(alice);
  expect(await (await fetch(page.url)).text()).toContain("Approved by &lt;b&gt;Alice @alice");
  await expect(alice.call("account.getAdminLoginRequest", { code })).rejects.toMatchObject({
    error: "ADMIN_LOGIN_INVALID",
  });
});
