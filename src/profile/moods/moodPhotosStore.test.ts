/*
 * Tests the mood store against a fake setMood whose answers are given by hand, so that a test can
 * act while a change is still on its way. Each test begins signed in as anna, with photos a, b and
 * c loaded and c active. They cover changes in quick succession, news from the own card, and a
 * sign-out during a request.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { fullUser } from "../../../tests/support/scriptedPhone";
import { useAuthStore } from "../../session/account/authStore";
import { authUserFromFull } from "../../session/account/authUser";
import { beginStay, endStay } from "../../session/account/stay";
import type { MoodPhotoSet } from "../../wire/moods";
import { moodPhotoApi } from "./moodPhotoApi";
import { useMoodPhotosStore } from "./moodPhotosStore";

const UNTIL = "2030-01-01T00:00:00.000Z";
const store = useMoodPhotosStore.getState;
const cardMoodId = () => useAuthStore.getState().user?.mood?.id;
/**
 * Lets the waiting promise callbacks run, so that the queue gets as far as its next request.
 */
const turn = () => new Promise((resolve) => setTimeout(resolve));

const setWith = (activeMoodId: string | null): MoodPhotoSet => ({
  photos: ["a", "b", "c"].map((id) => ({ id, hasVideo: false })),
  activeMoodId,
  activeUntil: activeMoodId && UNTIL,
  maxSlots: 5,
});

function changeCardElsewhere(id: string): void {
  useAuthStore
    .getState()
    .applyUserCard({ ...fullUser("anna").user, mood: { id, kind: null, hasVideo: false, until: UNTIL } });
}

/** The changes that have reached the server, each waiting for its verdict. */
let requests: ((isAccepted: boolean) => void)[];

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  requests = [];
  vi.spyOn(moodPhotoApi, "setMood").mockImplementation(
    (moodId) =>
      new Promise((resolve, reject) =>
        requests.push((isAccepted) => (isAccepted ? resolve(setWith(moodId)) : reject(new Error("no")))),
      ),
  );
  endStay();
  beginStay("anna");
  useAuthStore.setState({ user: authUserFromFull(fullUser("anna"), null) });
  // Needs the user set above, because apply also writes the mood into that user's card. It makes c
  // the confirmed mood too, the one to fall back to.
  store().apply(setWith("c"));
});

// The columns are the two verdicts and the mood left at the end. An accepted first change is the
// fallback for a refused second one; with both refused, c returns.
it.each([
  [true, true, "b"],
  [true, false, "a"],
  [false, true, "b"],
  [false, false, "c"],
])(
  "of two quick changes, accepted %s and %s, shows the second until it ends on %s",
  async (first, second, end) => {
    const outcomes = Promise.allSettled([store().activate("a", 4), store().activate("b", 4)]);
    await turn();
    expect(requests).toHaveLength(1);
    requests[0]!(first);
    await turn();
    expect(store().activeMoodId).toBe("b");
    requests[1]!(second);
    expect((await outcomes).map(({ status }) => status === "fulfilled")).toEqual([first, second]);
    expect(store().activeMoodId).toBe(end);
  },
);

it("follows the own card, but not while a change is on its way", async () => {
  // A list that never answers keeps the reread from replacing what the card has set.
  const list = vi.spyOn(moodPhotoApi, "list").mockReturnValue(new Promise(() => {}));
  expect(cardMoodId()).toBe("c");
  const clearing = store().clear();
  changeCardElsewhere("a");
  expect(store().activeMoodId).toBeNull();
  await turn();
  requests[0]!(true);
  await clearing;
  expect(cardMoodId()).toBeUndefined();

  changeCardElsewhere("b");
  expect([store().activeMoodId, list.mock.calls.length]).toEqual(["b", 0]);
  // This mood is not among the loaded photos, so the set is read again.
  changeCardElsewhere("new");
  expect([store().activeMoodId, list.mock.calls.length]).toEqual(["new", 1]);
});

it("drops every result that was asked for before a sign-out", async () => {
  const work = Promise.allSettled([store().activate("a", 4), store().clear()]);
  await turn();
  endStay();
  // The same user signs in again, so it is the stay and not the user id that tells old work from
  // new.
  beginStay("anna");
  requests[0]!(true);
  expect((await work).map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  // The queued clear was never sent.
  expect(requests).toHaveLength(1);
  expect(store()).toMatchObject({ loaded: false, photos: [], activeMoodId: null });
});
