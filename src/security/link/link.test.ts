/*
 * Tests linking from both sides against a scripted server: the phone that approves a tablet and
 * sends its history, and the tablet that shows the code and takes it. Most phone tests start from
 * annasPhone, run approve, and then compare the stage in the store or the bodies sent to
 * setLinkTransfer. Failures are made by scripting refusals, or by holding an answer back while the
 * user leaves, signs in anew or restarts the phone. The archive is mocked, so a test controls when
 * its upload ends.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { startPhone } from "../../../tests/support/phone";
import { later, ok, PRIMARY_ORIGIN, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";
import { parseLinkQr } from "./linkCodes";

// The archive's own way is tested beside it. Here it only takes its time.
const archive = vi.hoisted(() => ({ uploaded: Promise.resolve() }));
// Vitest lifts this call above the imports, which is why archive has to come from vi.hoisted. The
// upload promise is read at the time of the call, so a test may replace it until the upload
// begins. The size of 7 and the 2 messages come back in the expectations below.
vi.mock("../backup/archive/encryptedArchive", () => ({
  buildEncryptedArchive: async () => ({ size: 7, keyB64: "a2V5", ivB64: "iv", sha256B64: "digest" }),
  uploadArchive: () => archive.uploaded,
  discardArchive: async () => undefined,
  importEncryptedArchive: async () => ({ counts: { conversations: 1, messages: 2 }, createdAt: 0 }),
  showImported: async () => undefined,
}));

// Puts back a finished upload, so that a promise held by one test cannot stall the next.
beforeEach(() => {
  archive.uploaded = Promise.resolve();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => void vi.restoreAllMocks());

/**
 * Olm gets its build before the modules under test are imported. The imports are dynamic, so they
 * run when a phone calls for them and not when this file is read.
 */
async function load() {
  (await import("../../engine/e2ee/olm/olmBuild")).configureOlm(
    (await import("../../platform/olm")).olmBuild,
  );
  return {
    ...(await import("../transfer/transferKeys")),
    ...(await import("../transfer/untilTaken")),
    ...(await import("../../session/account/stay")),
    ...(await import("./deviceLinkStore")),
    ...(await import("./waitingTablet")),
    ...(await import("./phoneSide")),
    ...(await import("./qrScanner")),
    ...(await import("./tabletSide")),
  };
}

const WAITING = ok({ status: "waiting", keysReady: false });
const EXPIRED = ok({ status: "expired", keysReady: false });
/**
 * The tablet has signed in, but its keys are not there yet, so the history has to wait.
 */
const NO_KEYS = ok({ status: "linked", keysReady: false });
const READY = ok({ status: "linked", keysReady: true });
const DOWN = refusal(500, "INTERNAL");

/**
 * The request is "asked" while the server accepts it as "accepted". The two ids let a test see
 * whether the phone went by the request or by the server's answer.
 */
async function annasPhone() {
  const app = await scriptedPhone({ load });
  await app.signIn();
  const newRequest = async (linkId: string) => {
    const { publicKey } = await app.createTransferKeyPair();
    return { linkId, publicKey, device: { kind: "tablet", deviceName: "" } };
  };
  const request = await newRequest("asked");
  app.server.on("account.acceptLinkToken", ok({ linkId: "accepted" }));
  app.server.on("account.getLinkState", READY);
  return {
    app,
    // Null means that there is no scanned key to compare with the server's one. Repeated calls use
    // the same request, unlike approveAnother.
    approve: (qrKey: string | null = null) => app.approveLink({ request, qrKey }),
    approveAnother: async () => app.approveLink({ request: await newRequest("another"), qrKey: null }),
    stage: () => app.useDeviceLinkStore.getState().phoneStage,
    // The announcements in the order they were sent. A null transfer tells the tablet that no
    // history comes.
    announced: () => app.server.calls("account.setLinkTransfer").map(({ data }) => data),
  };
}

/**
 * Runs work on fake time, one second a step, until it settles, so long waits pass quickly. The
 * timers are faked before work starts, or its first ones would be real. They stay fake until the
 * test ends, even when work fails.
 */
async function fastForward<T>(work: () => Promise<T>): Promise<T> {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  let isOver = false;
  const result = work().finally(() => {
    isOver = true;
  });
  while (!isOver) await vi.advanceTimersByTimeAsync(1000);
  return result;
}

describe("approving a link", () => {
  it("accepts nothing when the server names another key than the QR code", async () => {
    const { app, approve, stage } = await annasPhone();
    await approve("another");
    expect(stage()).toMatchObject({ kind: "failed", message: expect.stringContaining("не совпал") });
    // No call at all shows that the keys are compared before the tablet is let in.
    expect(app.server.calls("account.acceptLinkToken")).toEqual([]);
  });

  // The second and third cases differ in what the phone has learnt. NO_KEYS proves that the tablet
  // signed in, so the end keeps its linkId for another try. DOWN alone proves nothing, and the
  // link has simply failed.
  it.each([
    ["keys that come late", [DOWN, WAITING, NO_KEYS, READY], { kind: "done" }],
    [
      "a sign-in and then silence",
      [NO_KEYS, DOWN],
      { kind: "historyFailed", reason: "noKeys", linkId: "accepted" },
    ],
    ["silence", [DOWN], { kind: "failed" }],
  ])("ends rightly after %s", async (_, answers, end) => {
    const { app, approve, stage } = await annasPhone();
    app.server.on("account.getLinkState", ...answers);
    await fastForward(approve);
    expect(stage()).toMatchObject(end);
  });

  it("sends anew after a failed send", async () => {
    const { app, approve, stage, announced } = await annasPhone();
    app.server.on("account.getLinkTransferUploadUrl", DOWN, ok());
    await approve();
    const failed = stage();
    // Narrows the stage to the type that retryHistory takes, and names the actual stage if the
    // test goes astray.
    if (failed.kind !== "historyFailed") throw new Error(failed.kind);
    await app.retryHistory(failed);
    expect(stage()).toEqual({ kind: "done" });
    // A single entry: the failed first attempt announced nothing.
    expect(announced()).toMatchObject([{ linkId: "accepted", transfer: { size: 7 } }]);
  });

  it.each([
    ["it was abandoned", [{ linkId: "accepted", transfer: null }]],
    ["another user has signed in", []],
  ])("announces no history when %s during the upload", async (_, expected) => {
    const { app, approve, announced } = await annasPhone();
    const upload = later();
    archive.uploaded = upload.promise;
    const run = approve();
    // The request for the upload address shows that the tablet is already let in, and the run is
    // now held at the upload.
    await vi.waitFor(() => expect(app.server.calls("account.getLinkTransferUploadUrl")).toHaveLength(1));
    // The expected list also picks the event: a non-empty one abandons the run, an empty one signs
    // in another user.
    if (expected.length > 0) app.abandonLinkRun();
    else await app.signIn("boris");
    upload.resolve();
    await run;
    await vi.waitFor(() => expect(announced()).toEqual(expected));
  });

  // The id follows from where the phone stopped. If the answer to the acceptance never came, it
  // knows only "asked"; once it was sending, it had "accepted". The last column is the answer
  // about the other link, which must be dropped.
  it.each([
    ["was letting the tablet in", "account.acceptLinkToken", "asked", EXPIRED],
    ["was sending it", "account.getLinkTransferUploadUrl", "accepted", refusal(400, "LINK_TOKEN_INVALID")],
  ] as const)("sends the history although the phone was closed while it %s", async (_, method, id, gone) => {
    const { app, approve, approveAnother } = await annasPhone();
    // This promise is never resolved, so the first run hangs here as if the phone had been closed,
    // and approve is not awaited.
    app.server.on(method, later<ScriptedAnswer>().promise);
    void approve();
    await vi.waitFor(() => expect(app.server.calls(method)).toHaveLength(1));
    app.server.on("account.acceptLinkToken", refusal(400, "LINKED_DEVICES_LIMIT"));
    await approveAnother();

    // Starting under the same name stands for opening the phone again. It has to find the owed
    // history in what was stored.
    const again = await startPhone(app.name, { load, build: { API_BASE_URL: PRIMARY_ORIGIN } });
    const announced: unknown[] = [];
    again.testPlatform.http.answer(({ path, data, params }) => {
      if (path === "/api/account.setLinkTransfer") announced.push(data);
      if (path !== "/api/account.getLinkState") return ok();
      return params.linkId === "another" ? gone : READY;
    });
    // The sending starts at once; the function it returns runs when the test ends.
    onTestFinished(again.sendOwedHistory());
    await vi.waitFor(() => expect(announced).toMatchObject([{ linkId: id, transfer: { size: 7 } }]));
    // Nothing is left to wait for: one history was sent, and the other link is gone.
    await vi.waitFor(() => expect(again.waitingTablets().known).toEqual([]));
  });

  it("sends the history later when the phone had no connection after it had let the tablet in", async () => {
    const { app, approve, announced } = await annasPhone();
    app.server.on("account.getLinkState", DOWN);
    await fastForward(approve);
    app.server.on("account.getLinkState", READY);
    onTestFinished(app.sendOwedHistory());
    // The timers are still fake here, and vi.waitFor moves them on with each check.
    await vi.waitFor(() => expect(announced()).toMatchObject([{ linkId: "accepted" }]));
  });

  it("writes nothing for the next user when the server's last answer comes after the sign-in", async () => {
    const { app, approve, announced } = await annasPhone();
    const answer = later<ScriptedAnswer>();
    app.server.on("account.setLinkTransfer", answer.promise);
    const run = approve();
    await vi.waitFor(() => expect(announced()).toHaveLength(1));
    await app.signIn("boris");
    answer.resolve(ok());
    await run;
    // The late answer belongs to the first user's run, so it must not create a record under the
    // second user's name.
    expect(Object.keys(app.testPlatform.kv.dump())).not.toContain("owedLinkHistory.boris");
  });

  it("tells later that no history comes when the phone had no connection as it was abandoned", async () => {
    const { app, approve, announced } = await annasPhone();
    app.server.on("account.getLinkTransferUploadUrl", DOWN);
    await approve();
    app.server.on("account.setLinkTransfer", DOWN, ok());
    app.abandonLinkRun();
    await vi.waitFor(() => expect(announced()).toHaveLength(1));
    onTestFinished(app.owedSkips.start());
    const skip = { linkId: "accepted", transfer: null };
    // Two equal notices: the first met a failing server, and the second is the repeat that
    // owedSkips sends.
    await vi.waitFor(() => expect(announced()).toEqual([skip, skip]));
  });

  it("leaves the first tablet's history alone when a second link is abandoned", async () => {
    const { app, approve, announced } = await annasPhone();
    await approve();
    const acceptance = later<ScriptedAnswer>();
    app.server.on("account.acceptLinkToken", acceptance.promise);
    const second = approve();
    // Abandoned before the acceptance is answered, so the notice can go out only once the answer
    // has brought the id "second".
    app.abandonLinkRun();
    acceptance.resolve(ok({ linkId: "second" }));
    await second;
    // The first announcement is the finished history of the first tablet. After it only the second
    // link may be named, or the first tablet would be told that nothing comes.
    expect(announced().slice(1)).toEqual([{ linkId: "second", transfer: null }]);
  });
});

describe("a tablet", () => {
  it("shows no key whose private half was not stored, and one key from then on", async () => {
    const app = await scriptedPhone({ load });
    app.server.on("auth.exportLinkToken", ok({ token: "t" }));
    app.testPlatform.credentials.locked = true;
    await expect(app.startLinkSession()).rejects.toThrow();
    app.testPlatform.credentials.locked = false;
    // The token stays "t", so equal codes mean that the key was kept and not made anew.
    expect((await app.startLinkSession()).qr).toBe((await app.startLinkSession()).qr);
    expect(
      await (await import("../../platform/credentialStore")).getCredential("com.dozezer.linkTransfer"),
    ).not.toBeNull();
  });

  it("says after a while that its history is overdue, and still takes it or says that none came", async () => {
    const { app } = await annasPhone();
    app.server.on("auth.exportLinkToken", ok({ token: "t" }));
    const code = parseLinkQr((await app.startLinkSession()).qr);
    // Sealed with the public key out of the tablet's own code, so the tablet can open it with the
    // private half it stored.
    const wrappedKey = await app.sealForDevice(code?.publicKey ?? "", "a2V5");
    // The server says "waiting" until the store turns overdue, and only then gives the final
    // answer. The catch turns a failure into a value, so both outcomes can be compared in the same
    // way.
    const takeLate = async (answer: object) => {
      app.server.on("account.getLinkTransfer", ok({ type: "account.linkTransferWaiting" }));
      const history = fastForward(() => app.takeLinkTransfer().catch((error: unknown) => error));
      await vi.waitUntil(() => app.useDeviceLinkStore.getState().incoming === "overdue");
      app.server.on("account.getLinkTransfer", ok(answer));
      return history;
    };
    expect(await takeLate({ type: "account.linkTransferNone" })).toBeInstanceOf(app.HistoryNotSentError);
    expect(await takeLate({ type: "account.linkTransfer", wrappedKey })).toMatchObject({ messages: 2 });
  });

  it("does not come back to lost chats once the user has closed the notice about them", async () => {
    const { app } = await annasPhone();
    app.server.on("auth.exportLinkToken", ok({ token: "t" }));
    await app.startLinkSession();
    app.server.on("account.getLinkTransfer", ok({ type: "account.linkTransfer", wrappedKey: "damaged" }));
    await expect(app.untilTaken(app.takeLinkTransfer, app.giveUpLinkTransfer)).rejects.toThrow();
    // The server still offers the same damaged transfer afterwards, so the null below comes from
    // the tablet's own decision to stop.
    await app.giveUpLostHistory(app.currentStay());
    expect(await app.takeLinkTransfer()).toBeNull();
  });

  it("waits once for its history, and takes none after another user has signed in", async () => {
    const { app } = await annasPhone();
    app.server.on("auth.exportLinkToken", ok({ token: "t" }));
    await app.startLinkSession();
    const answer = later<ScriptedAnswer>();
    app.server.on("account.getLinkTransfer", answer.promise);
    // Both calls must share one wait. The answer is held until another user is in, so each of them
    // ends with null and the new user's state stays idle.
    const waits = [app.takeLinkTransfer(), app.takeLinkTransfer()];
    await vi.waitFor(() => expect(app.server.calls("account.getLinkTransfer")).toHaveLength(1));
    await app.auth().clearAuth();
    await app.signIn("boris");
    answer.resolve(ok({ type: "account.linkTransferWaiting" }));
    expect(await Promise.all(waits)).toEqual([null, null]);
    expect(app.useDeviceLinkStore.getState().incoming).toBe("idle");
  });
});

it("scans only with the camera's permission, and does not ask for one that is blocked", async () => {
  const app = await scriptedPhone({ load });
  app.testPlatform.qr.scan("cancel");
  app.testPlatform.qr.scan("text");
  // The scripted scans are used in order: a cancelled one gives null, and the next gives its text.
  expect([await app.scanQr(), await app.scanQr()]).toEqual([null, "text"]);
  app.testPlatform.permissions.set("CAMERA", "blocked");
  await expect(app.scanQr()).rejects.toMatchObject({ code: "CAMERA_DENIED" });
});
