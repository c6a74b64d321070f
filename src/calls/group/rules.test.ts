/*
 * Checks the pure logic of group calls without rendering or network: the options for ringing a
 * group, the picking of invitees, the duration in a bubble, the roster made from kit state, and
 * the tiles of the stage. Inputs are small literals, and the expected values include the edges of
 * each rule.
 */
import { describe, expect, it } from "vitest";
import type { ConferenceState } from "../../platform/conference";
import { groupRoster, withoutMe } from "./overlay/roster";
import { bubbleView, startSheetOptions, toggleInviteSelection } from "./rules";
import { buildGroupTiles, stageAvatarSize, stageFocusKey } from "./views/tiles";

// A missing limit falls back to 8, so 12 others are over it and 8 can be picked. A limit of 0 is
// kept as given and leaves nobody to pick.
it.each([
  [0, 8, "nobody", 0],
  [8, undefined, "enabled", 8],
  [12, undefined, "overLimit", 8],
  [3, 2, "overLimit", 2],
  [2, 0, "overLimit", 0],
])(
  "offers a group of %i others with the limit %s: %s, %i to pick",
  (othersCount, ringMax, ringAll, pickMax) => {
    expect(startSheetOptions({ othersCount, ringMax })).toEqual({ ringAll, pickMax });
  },
);

// toBe demands the same array, so a refused pick gives React nothing new to render.
it("adds nobody to a full selection, but lets one go", () => {
  const full = ["a", "b"];
  expect(toggleInviteSelection(full, "c", 2)).toBe(full);
  expect(toggleInviteSelection(full, "a", 2)).toEqual(["b"]);
});

it.each([
  [59.9, 59],
  [-3, 0],
])("shows a call of %d s as %i s", (given, durationSec) => {
  expect(bubbleView({ kind: "ended", durationSec: given, participantsCount: 2 })).toMatchObject({
    durationSec,
  });
});

// Participant 2 has no name and drops out, 3 is the user, and 4 has only a video track and so
// counts as muted. That leaves 1 and 4.
it("lists the named others of a room, muted unless their voice is there", () => {
  const remote = [
    { id: "1", name: "boris" },
    { id: "2" },
    { id: "3", name: "anna" },
    { id: "4", name: "vera" },
  ];
  const kit = {
    "features/base/participants": {
      remote: new Map(remote.map((one) => [one.id, one])),
      dominantSpeaker: "1",
    },
    "features/base/tracks": [
      { participantId: "1", mediaType: "audio", muted: false },
      { participantId: "4", mediaType: "video", muted: false },
    ],
  } as ConferenceState;
  expect(withoutMe(groupRoster(kit), "anna")).toEqual([
    { jitsiId: "1", userId: "boris", speaking: true, micMuted: false },
    { jitsiId: "4", userId: "vera", speaking: false, micMuted: true },
  ]);
});

describe("the stage", () => {
  const tilesOf = (others: string[], speaker?: string) =>
    buildGroupTiles(
      { userId: "anna", name: "Anna", micMuted: false, speaking: speaker === "me" },
      others.map((id) => ({ jitsiId: id, userId: id, speaking: id === speaker, micMuted: false })),
    );

  it("has the user first and the speaker second", () => {
    expect(tilesOf(["a", "b", "c"], "b").map(({ key }) => key)).toEqual(["me", "b", "a", "c"]);
  });

  // The columns after the title are the others, the current speaker, the key focused last, and the
  // key expected now. In the third row "b" is no longer among the tiles, so the focus falls to
  // "a".
  it.each([
    ["the speaker", ["a", "b"], "me", "b", "me"],
    ["the last speaker in a pause", ["a", "b"], undefined, "b", "b"],
    ["the first other when that one has left", ["a"], undefined, "b", "a"],
    ["the user when alone", [], undefined, undefined, "me"],
  ])("shows %s", (_, others, speaker, last, focused) => {
    expect(stageFocusKey(tilesOf(others, speaker), last)).toBe(focused);
  });

  // The size is held between 64 and 140: a height of 100 gives the lower bound, 400 the upper one.
  it("fits its avatar to its height", () => {
    expect([100, 200, 254, 400].map(stageAvatarSize)).toEqual([64, 99, 139, 140]);
  });
});
