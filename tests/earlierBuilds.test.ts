/*
 * Runs the build helper on throwaway folders and checks which old scripts it goes on serving. File
 * times stand in for the calendar, so the test moves them back instead of waiting.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";

const DAY_MS = 24 * 60 * 60 * 1000;

it("keeps the scripts of a page that was open before an update for 30 days, however old they were by then", async () => {
  const tool = new URL("../tools/lib/earlierBuilds.mjs", import.meta.url).href;
  const { buildBesideEarlier } = await import(/* @vite-ignore */ tool);
  const folder = mkdtempSync(join(tmpdir(), "zuna-builds-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [built, served] = [join(folder, "built"), join(folder, "served")];

  const update = (...scripts: string[]) =>
    buildBesideEarlier(built, served, () => {
      // The build folder is emptied for each build, so older scripts can survive only in the
      // served folder.
      rmSync(built, { recursive: true, force: true });
      mkdirSync(join(built, "assets"), { recursive: true });
      for (const name of scripts) writeFileSync(join(built, "assets", name), name);
    });
  const kept = () => readdirSync(join(served, "assets")).sort();
  // This sets the age of all served files and does not add to it: after a call with 31 they are 31
  // days old, whatever they were before.
  const letDaysPass = (days: number) => {
    for (const name of kept()) {
      const then = new Date(Date.now() - days * DAY_MS);
      utimesSync(join(served, "assets", name), then, then);
    }
  };

  await update("common", "first");
  letDaysPass(40);
  await update("common", "second");
  // "first" is 40 days old but was in use until this update, so it stays. Once 31 days have passed
  // since then, the next update drops it and keeps "second", which has only just been replaced.
  expect(kept()).toEqual(["common", "first", "second"]);
  letDaysPass(31);
  await update("common", "third");
  expect(kept()).toEqual(["common", "second", "third"]);
});
