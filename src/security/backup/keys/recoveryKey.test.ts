/*
 * Checks the rules that turn one recovery key record into the next, and then how such a record is
 * stored. The rules are plain functions, so the table calls them directly on records built by the
 * helpers, with no storage involved. The second part goes through the credential store, and shows
 * that marks kept as separate entries end up in a single record with the same meaning.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { setCredential } from "../../../platform/credentialStore";
import { sha256Hex } from "../../../platform/sha256";
import { testPlatform } from "../../../platform/testing";
import {
  chosen,
  confirmed,
  doubted,
  held,
  inherited,
  NO_RECOVERY_KEY,
  type RecoveryKeyRecord,
  replacedBy,
  seen,
  shown,
  typed,
} from "./recoveryKey";
import { changeRecoveryKey, readRecoveryKeyRecord } from "./recoveryKeyStorage";

/**
 * The defaults are a confirmed key, no news, nothing replaced and a key that may be written down,
 * so a row spells out only what differs from that.
 */
const record = (key?: string, more: Partial<RecoveryKeyRecord> = {}) => ({
  ...NO_RECOVERY_KEY,
  key,
  ...more,
});
const unseen = (key?: string) => record(key, { mayBeWrittenDown: false });
/**
 * The order counts, as `toEqual` compares arrays by position: a phone's own replaced key comes
 * before those handed over, which gives `after("old", "a")`.
 */
const after = (...keys: string[]) => ({ replaced: keys.map(sha256Hex) });

/**
 * "fresh" takes the place of the random key, and comes out only when neither the backup nor the
 * record has a key to offer.
 */
const backUp = (saved?: { key?: string }) => chosen(saved, "fresh");
const NO_BACKUP = undefined;
/**
 * An empty object means that there is a backup but its key cannot be told, while `undefined` means
 * that there is no backup. For a confirmed "a" that may be written down, the first makes "a" news
 * as "added", and the second leaves it without news.
 */
const UNKNOWN = {};

// Each row gives a title, the record before, the rule and the record after. Some records before
// are themselves made by rules, to play a sequence: `held("b")` on "a" keeps "a", and a backup
// under "b" does not change that. Once `doubted` has ended the hold, "b" takes over, "a" joins the
// replaced keys, and the news is "added".
it.each<[string, RecoveryKeyRecord, (before: RecoveryKeyRecord) => RecoveryKeyRecord, RecoveryKeyRecord]>([
  ["the first backup of a new account tells of no key", unseen(), backUp(NO_BACKUP), unseen("fresh")],
  [
    "the first backup tells of no key when only a tablet was linked before, which had none to show",
    shown(unseen()),
    backUp(NO_BACKUP),
    record("fresh"),
  ],
  ["the first backup is under the key that was shown before it", record("a"), backUp(NO_BACKUP), record("a")],
  [
    "the first backup after a move tells of its key, since another may be written down",
    record(undefined, { standing: "doubted" }),
    backUp(NO_BACKUP),
    record("fresh", { standing: "doubted", news: "added" }),
  ],
  [
    "a backup goes on with the key that another phone has made",
    record("a"),
    backUp({ key: "b" }),
    record("b", after("a")),
  ],
  [
    "a backup does not go back to a replaced key that the server offers",
    record("b", after("a")),
    backUp({ key: "a" }),
    record("b", after("a")),
  ],
  [
    "a backup whose key only the user has gets another",
    record(),
    backUp(UNKNOWN),
    record("fresh", { news: "added" }),
  ],
  ["no key is news to a user who has never been shown one", unseen(), backUp(UNKNOWN), unseen("fresh")],
  [
    "a key is news again once another phone may have shown one",
    doubted(unseen("a")),
    backUp(UNKNOWN),
    record("a", { standing: "doubted", news: "added" }),
  ],
  ["a typed key was written down", unseen("a"), typed("b"), record("b")],
  [
    "a lost replacement leaves the user with the key that they have",
    held("b")(record("a")),
    backUp({ key: "b" }),
    record("a", { standing: "held" }),
  ],
  [
    "a lost replacement shows the new key to a user who has no other",
    held("b")(record()),
    backUp({ key: "b" }),
    record("b", { standing: "held", news: "added" }),
  ],
  [
    "a held key gives way after a move, and the user sees what has come out",
    doubted(record("a", { standing: "held" })),
    backUp({ key: "b" }),
    record("b", { standing: "doubted", news: "added", ...after("a") }),
  ],
  [
    "a replacement is news until it was seen",
    record("a"),
    replacedBy("b"),
    record("b", { news: "replaced", ...after("a") }),
  ],
  ["seeing the key ends its news", record("b", { news: "replaced", standing: "doubted" }), seen, record("b")],
  [
    "seeing a held key does not confirm it",
    record("a", { standing: "held" }),
    seen,
    record("a", { standing: "held" }),
  ],
  ["the server's answer ends a hold", record("a", { standing: "held" }), confirmed("a"), record("a")],
  ["a typed key is kept", record("b"), typed("a"), record("a")],
  ["a typed key that was replaced is not kept", record("b", after("a")), typed("a"), record("b", after("a"))],
  [
    "a key that is handed over ends the doubt, and brings along what it has replaced",
    record("old", { standing: "doubted" }),
    inherited(record("b", after("a"))),
    record("b", after("old", "a")),
  ],
  [
    "a key that is handed over too late changes nothing",
    record("seen"),
    inherited(record("b")),
    record("seen"),
  ],
  [
    "a phone without a key hands over that there is none",
    record(undefined, { standing: "doubted" }),
    inherited(record()),
    record(),
  ],
])("%s", (_, before, rule, expected) => {
  expect(rule(before)).toEqual(expected);
});

describe("the stored record", () => {
  // A "recovery" entry left by an earlier row would be read in preference to the old entries, and
  // hide what this row sets up.
  beforeEach(() => testPlatform.reset());

  const entry = (kind: string) => `com.dozezer.backup.${kind}.anna`;
  const entries = () => Object.keys(testPlatform.credentials.dump());

  it.each([
    [[], record("a")],
    [["rk-held"], record("a", { standing: "held" })],
    [["rk-doubted"], record("a", { standing: "doubted" })],
    [["rk-new"], record("a", { news: "added" })],
  ])(
    "takes over the entries of an earlier build (rk %s), which go once it is stored",
    async (marks, expected) => {
      await setCredential(entry("rk"), "rk", "a");
      for (const mark of marks) await setCredential(entry(mark), mark, "true");
      expect(await readRecoveryKeyRecord("anna")).toEqual(expected);

      // The rule changes nothing, but every change writes the whole record. That alone moves the
      // old entries into one, since reading leaves them where they are.
      await changeRecoveryKey("anna", (same) => same);
      expect(entries()).toEqual([entry("recovery")]);
      // This read parses the stored JSON instead of the old entries, so the same result shows that
      // the standing and the news survive the move.
      expect(await readRecoveryKeyRecord("anna")).toEqual(expected);
    },
  );
});
