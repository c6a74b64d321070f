// Calls between two, in the app as it is shipped. Both phones are on this machine, so they share its clock.
import { loadavg } from "node:os";
import type { Page } from "@playwright/test";
import { test } from "../tests/e2e/fixture";
import { button, newPerson, signUp } from "../tests/e2e/steps/account";
import {
  dial,
  expectCallOver,
  expectTalking,
  pressCallControl,
  watchConnections,
} from "../tests/e2e/steps/calls";
import { becomeContacts } from "../tests/e2e/steps/contacts";
import { LATE_MS, paintedAt } from "./app/frames";
import { median, report } from "./report";

const ROUNDS = 10;
/**
 * Added to the bare pair's median to make the limit of a real call.
 */
const OVER_BARE_PAIR_MS = 400;
const FLIGHT_WATCH_MS = 2000;

interface Arrivals {
  audio: number;
  video: number;
}

/** Runs in the page: when the last of so many open connections had its first sound, and its first picture. */
async function firstMedia(count: number): Promise<Arrivals> {
  // Zero means not seen yet, and the loop runs until both have a time.
  const at = { audio: 0, video: 0 };
  while (!at.audio || !at.video) {
    // Connections closed in earlier rounds must not help to make up the count.
    const open = watchedMedia.connections.filter(({ connectionState }) => connectionState !== "closed");
    const reports = await Promise.all(open.map((connection) => connection.getStats()));
    const inbound = reports
      .flatMap((stats) => [...stats.values()])
      .filter(({ type }) => type === "inbound-rtp");
    // Each receiving end has its own inbound line, so a bare pair in one page needs two and a
    // phone in a call needs one. The time is kept from the first pass in which all have packets.
    if (inbound.filter((line) => line.kind === "audio" && line.packetsReceived > 0).length === count)
      at.audio ||= Date.now();
    // Audio lines have no decoded frames, so the comparison leaves them out without asking for the
    // kind.
    if (inbound.filter((line) => line.framesDecoded > 0).length === count) at.video ||= Date.now();
    // Looks again after 10 ms, so a time can be late by about that and the reading of the
    // statistics.
    await new Promise((next) => setTimeout(next, 10));
  }
  return at;
}

/** Runs in the page: two connections with devices that are open already, and no server between them. */
async function connectBarePair(): Promise<number> {
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: true,
    video: { width: 1280, height: 720 },
  });
  // Taken after the devices are open, so their start is not part of the result.
  const startedAt = Date.now();
  const [one, other] = [new RTCPeerConnection(), new RTCPeerConnection()];
  // Tracks must be added before the offer and the answer are made, or these would not announce
  // them. Candidates are handed straight to the other connection, which takes the place of a
  // signalling server.
  for (const [from, to] of [
    [one, other],
    [other, one],
  ] as const) {
    for (const track of stream.getTracks()) from.addTrack(track);
    // The end of the gathering is announced with a null candidate, which is not passed on.
    from.onicecandidate = ({ candidate }) => candidate && to.addIceCandidate(candidate);
  }
  const offer = await one.createOffer();
  // A connection refuses candidates until it has a remote description. That is begun first here,
  // and the local one, which starts the gathering, second.
  await Promise.all([other.setRemoteDescription(offer), one.setLocalDescription(offer)]);
  const answer = await other.createAnswer();
  await Promise.all([one.setRemoteDescription(answer), other.setLocalDescription(answer)]);
  return startedAt;
}

async function measureBarePair(page: Page): Promise<Arrivals> {
  // The watch starts before the pair does. Both take their times from the same page's clock, so
  // the start can simply be subtracted.
  const [{ audio, video }, startedAt] = await Promise.all([
    page.evaluate(firstMedia, 2),
    page.evaluate(connectBarePair),
  ]);
  // Closed connections drop out of the next count, and the stopped tracks release the camera and
  // the microphone before the real call.
  await page.evaluate(() => {
    for (const connection of watchedMedia.connections) connection.close();
    for (const track of watchedMedia.captured) track.stop();
  });
  return { audio: audio - startedAt, video: video - startedAt };
}

/** Gives the time at which the press arrived in the page. */
async function timePress(page: Page, press: () => Promise<void>): Promise<number> {
  // The promise is wrapped in an object, because a bare one would be awaited here, before the
  // press that fulfils it. Capturing at the window notes the time before the handlers of the
  // elements inside run.
  const click = await page.evaluateHandle(() => ({
    at: new Promise<number>((at) =>
      addEventListener("click", () => at(Date.now()), { once: true, capture: true }),
    ),
  }));
  await press();
  return click.evaluate(({ at }) => at);
}

/** The page's frames under a full sky of reactions, and how often a script restyled them meanwhile. */
async function watchReactions(sender: Page, receiver: Page) {
  const sky = receiver.getByTestId("flying-reactions");
  // The waiting begins together with the sending, so that the bubbles are not gone before they are
  // looked for. Index 23 is the 24th bubble.
  await Promise.all([
    sky.getByText("🔥").nth(23).waitFor({ state: "attached", timeout: 30_000 }),
    pressCallControl(sender, "Reactions"),
    // A right click is a long press, which sends ten.
    button(sender, "Fire").evaluate((fire) => {
      // Three series of ten make 30, a few more than the 24 that must be in the air at once.
      for (let series = 0; series < 3; series++)
        fire.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true }));
    }),
  ]);
  return sky.evaluate(async (sky, watchMs) => {
    let changes = 0;
    const observer = new MutationObserver((records) => {
      changes += records.length;
    });
    // Only attributes are watched, so bubbles that come and go do not count. Animations run by the
    // browser itself change no attributes.
    observer.observe(sky, { subtree: true, attributes: true });
    const times = [await new Promise<number>(requestAnimationFrame)];
    while ((times.at(-1) ?? 0) - (times[0] ?? 0) < watchMs)
      times.push(await new Promise(requestAnimationFrame));
    observer.disconnect();
    // The slice shifts the index by one, so each time is compared with the one before it: 0, 16
    // and 50 give gaps of 16 and 34.
    return { gaps: times.slice(1).map((time, index) => time - (times[index] ?? 0)), changes };
  }, FLIGHT_WATCH_MS);
}

test("calls between two", async ({ page: caller, newPhone, backend }) => {
  const callee = await newPhone();
  const [anna, boris] = [newPerson("Anna"), newPerson("Boris")];
  await Promise.all([watchConnections(caller), watchConnections(callee)]);
  await Promise.all([signUp(caller, backend, anna), signUp(callee, backend, boris)]);
  await becomeContacts(caller, anna, callee, boris);
  // Turns the callee's page time, which counts from its navigation, into clock time. It holds only
  // as long as that page is not loaded anew.
  const calleeEpoch = await callee.evaluate(() => Date.now() - performance.now());

  const bare: Arrivals[] = [];
  const real: Arrivals[] = [];
  const ringMs: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Measured in every round just before the call, so both meet much the same load on the
    // machine.
    bare.push(await measureBarePair(caller));
    // The callee is watched from before the press, so the first frame with the button cannot be
    // missed.
    const [shownAt, dialledAt] = await Promise.all([
      callee.evaluate(paintedAt, { selector: "button", text: "Decline" }),
      timePress(caller, () => dial(caller, boris, "video")),
    ]);
    // With the page's zero at 1,000,000, a button shown at 5,200 and a press at 1,004,950, the
    // ringing took 250 ms.
    ringMs.push(calleeEpoch + shownAt - dialledAt);

    await caller.getByText("Waiting…").waitFor();
    // Both ends are already being watched when the call is accepted.
    const [here, there, acceptedAt] = await Promise.all([
      caller.evaluate(firstMedia, 1),
      callee.evaluate(firstMedia, 1),
      timePress(callee, () => button(callee, "Accept").click()),
    ]);
    // The later of the two ends counts, since a call is only useful once both hear and see.
    const sinceAccept = (kind: keyof Arrivals) => Math.max(here[kind], there[kind]) - acceptedAt;
    real.push({ audio: sinceAccept("audio"), video: sinceAccept("video") });
    await pressCallControl(caller, "End call");
    // Both phones must be done with this call before the next round, whose count expects no other
    // open connections.
    await expectCallOver(caller, callee);
  }

  report({ what: "from Call to the other's ringing screen", value: median(ringMs), unit: "ms", limit: 300 });
  for (const [kind, first] of [
    ["audio", "first audio packet"],
    ["video", "first video frame"],
  ] as const) {
    const bareMs = median(bare.map((round) => round[kind]));
    const value = median(real.map((round) => round[kind]));
    report({ what: `a bare pair of connections, to the ${first}`, value: bareMs, unit: "ms" });
    // The limit moves with the machine: a bare median of 300 ms allows 700.
    report({
      what: `from Accept to the ${first} at both ends`,
      value,
      unit: "ms",
      limit: Math.round(bareMs) + OVER_BARE_PAIR_MS,
    });
  }

  // A new call, made without the video argument, in which the reactions are measured.
  await dial(caller, boris);
  await button(callee, "Accept").click();
  await expectTalking(caller, callee);
  const { gaps, changes } = await watchReactions(caller, callee);
  const latePercent = (100 * gaps.filter((ms) => ms > LATE_MS).length) / gaps.length;
  // The median gap turned into a rate: 16.7 ms are about 60 frames a second.
  report({ what: "equalizer under 24 reactions: frames", value: 1000 / median(gaps), unit: "a second" });
  report({ what: "equalizer under 24 reactions: late frames", value: latePercent, unit: "%", limit: 5 });
  report({ what: "changes that script made to the bubbles in flight", value: changes, unit: "", limit: 0 });
  // Has no limit. It helps to tell a slow app from a busy machine when the other figures are read.
  report({ what: "load of the machine in the last minute", value: loadavg()[0] ?? 0, unit: "" });
});
