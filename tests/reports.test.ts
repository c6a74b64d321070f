/*
 * Checks how the server treats reports: how it judges the evidence in them, from whom it takes
 * them and how it counts them. Alice and Boris are signed up and befriended before each test, and
 * the id of their direct chat is kept in `conversationId`, which `proofOf` builds into its
 * commitments. Reports go out over the wire client and are read back with `backend.reports()`. The
 * evidence rests on messages really sent, since its tag comes from the server with the envelope.
 */
import { createHmac, randomBytes, randomUUID } from "node:crypto";
import { beforeEach, expect, it } from "vitest";
import { frankingBodyDigest, frankingInput } from "../src/content/franking/canon";
import type { ReportEvidenceItem, ReportedPeer } from "../src/wire/reports";
import { addTablet, backendPerTest, befriend, type Person, signUp } from "./support/wireClient";

// The commitments here are laid out by the app's code and checked by the server's.

const backend = backendPerTest({ guards: { reportsPerDay: 2 } });

let alice: Person;
let boris: Person;
let conversationId: string;

beforeEach(async () => {
  [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  await Promise.all([befriend(alice, boris), alice.publishKeys(), boris.publishKeys()]);
  ({ conversationId } = await boris.call("chat.resolveDirect", { userId: alice.asInput }));
});

/**
 * Each call gets a fresh `randomId` unless one is passed, so calls count as separate reports by
 * default.
 */
const report = ({ call }: Person, peer: ReportedPeer, randomId: string = randomUUID()) =>
  call("account.reportPeer", { randomId, peer, reason: "abuse", comment: null });

/** Boris really sends a commitment to this text, and Alice gets the server's tag on it. */
async function proofOf(text: string, attachment = "") {
  const [hub, inbox] = await Promise.all([boris.connect(), alice.connect()]);
  const key = randomBytes(32);
  const bodyDigest = frankingBodyDigest(text);
  // The input ties the text's digest to this chat, to the message id "m1" and to the attachment.
  // Evidence that differs in one of these no longer fits the commitment.
  const input = frankingInput(conversationId, "m1", bodyDigest, attachment);
  const commitment = createHmac("sha256", key).update(input).digest("base64");
  await hub.invoke("SendMessage", {
    conversationId,
    envelopeKind: "olm_message",
    payloads: [alice.payload("sealed")],
    frankingCommitment: commitment,
  });
  // A test may call this several times, so the newest envelope is the one wanted.
  const tag = (await inbox.heard()).envelopes.at(-1)!.frankingTag!;
  return { key: key.toString("base64"), commitment, tag, bodyDigest };
}

it("tells genuine evidence from altered evidence, and keeps both", async () => {
  const franking = { v: 2, ...(await proofOf("Привет 👋", "[photo]")), attachment: "[photo]" };
  const edit = await proofOf("edited");
  // This proof covers 5000 characters, while its case reports 4096 others. The digest cannot
  // match, yet the verdict is "unchecked" and not "forged", because a text of that length may be a
  // cut one.
  const long = { v: 2, ...(await proofOf("x".repeat(5000))) };
  const sent = { msgId: "m1", senderId: boris.userId, text: "Привет 👋", franking };
  const cases: [string, Partial<ReportEvidenceItem>, string][] = [
    ["as it was sent", {}, "genuine"],
    ["as it was edited", { text: "edited", franking: { ...franking, edit } }, "genuine"],
    ["another text", { text: "worse" }, "forged"],
    [
      "another text with its digest",
      { text: "edited", franking: { ...franking, bodyDigest: edit.bodyDigest } },
      "forged",
    ],
    ["another sender", { senderId: alice.userId }, "forged"],
    ["another message", { msgId: "m2" }, "forged"],
    ["another attachment", { franking: { ...franking, attachment: "[video]" } }, "forged"],
    ["another tag", { franking: { ...franking, tag: edit.tag } }, "forged"],
    [
      "an edit without its tag",
      { text: "edited", franking: { ...franking, edit: { ...edit, tag: "" } } },
      "forged",
    ],
    ["a text that may have been cut", { text: "y".repeat(4096), franking: long }, "unchecked"],
    ["a record without a version", { franking: { ...franking, v: undefined } }, "unchecked"],
    ["no record", { franking: undefined }, "unchecked"],
  ];
  const usual = { ...sent, sentAt: "2030-01-01T00:00:00.000Z", mediaKind: null, selected: true };
  // The spread is shallow: a case that changes `franking` replaces it whole, which is why the
  // cases repeat `...franking`.
  const messages = cases.map(([, change]) => ({ ...usual, ...change }));
  // All twelve cases travel in one report, since the limit of two a day would stop a report for
  // each.
  await report(alice, { type: "inputReportMessages", conversationId, messages });

  // After the restart the verdicts have to come from what was stored, not from memory.
  await backend.restart();
  const [{ peer } = { peer: undefined }] = await backend.reports();
  const verdicts = peer?.type === "inputReportMessages" ? peer.messages.map(({ verdict }) => verdict) : [];
  // Each verdict is paired with the name of its case, so a failure shows which case went wrong.
  expect(cases.map(([name], index) => [name, verdicts[index]])).toEqual(
    cases.map(([name, , verdict]) => [name, verdict]),
  );
});

it("takes a report about a group from a former member, but not from a stranger or a tablet", async () => {
  const group = await boris.call("chat.createGroup", {
    randomId: "r",
    title: "ours",
    userIds: [alice.asInput],
  });
  const peer = { type: "inputReportGroup", conversationId: group.conversationId } as const;
  // Alice is now a former member, while Mallory below has never been in the group.
  await boris.call("chat.deleteParticipants", {
    conversationId: group.conversationId,
    userIds: [alice.asInput],
  });

  const [mallory, tablet] = [await signUp(backend, "mallory"), await addTablet(backend, alice)];
  await expect(report(mallory, peer)).rejects.toMatchObject({ error: "CHAT_NOT_PARTICIPANT" });
  // The tablet belongs to Alice too, so it is refused for its role as a device and not for its
  // owner.
  await expect(report(tablet, peer)).rejects.toMatchObject({ error: "DEVICE_NOT_PRIMARY" });
  await report(alice, peer);
  // The array has to match in length as well, so the two refused reports must not have been filed.
  expect(await backend.reports()).toMatchObject([{ reporterId: alice.userId, peer }]);
});

it("files a repeated request once, and does not count it against the daily limit", async () => {
  const peer = { type: "inputReportUser", userId: boris.userId } as const;
  expect(await report(alice, peer, "same")).toEqual(await report(alice, peer, "same"));
  await report(alice, peer);
  // "same" sent twice counts as one report and the next call as the second, so this third one
  // exceeds the limit of two.
  await expect(report(alice, peer)).rejects.toMatchObject({ error: "REPORT_LIMIT_EXCEEDED" });
  expect(await backend.reports()).toHaveLength(2);
});
