/*
 * Checks that a request made in a new stay waits for the earlier stay's download of the same key,
 * and then fetches once.
 */
import { expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import { beginStay, endStay } from "../../session/account/stay";
import { downloadInTurn } from "./downloadQueue";

it("fetches a file anew for whoever has signed in since, once the earlier download has ended", async () => {
  const left = later<void>();
  const ask = (download: () => Promise<void>) =>
    downloadInTurn({ key: "file", address: "message", wish: "tapped", isLong: false }, download);
  beginStay("anna");
  const earlier = ask(() => left.promise);
  endStay();
  beginStay("anna");
  const download = vi.fn(async () => {});
  // Both wait for the earlier promise; then the first queues its download, and the second finds
  // that entry and joins it.
  const both = [ask(download), ask(download)];
  await Promise.resolve();
  expect(download).not.toHaveBeenCalled();
  left.resolve();
  await Promise.all([earlier, ...both]);
  expect(download).toHaveBeenCalledOnce();
});
