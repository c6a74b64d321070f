import { mkdir, writeFile } from "node:fs/promises";
import { test } from "../../e2e/fixture";
import { type Cast, createCast } from "./cast";
import { LANGUAGES } from "./forms";
import { drawSheet } from "./sheet";
import { openStage, type Stage, type Takes } from "./stage";

const FOLDER = ".build/looks";

/**
 * A walk through the app that calls `shoot` at each scene. It is played once in each language, on a new
 * phone and an empty backend; look, scheme and size change under the standing scene.
 */
export function scenes(topic: string, walk: (stage: Stage & Pick<Cast, "bringOn">) => Promise<void>): void {
  test(topic, async ({ backend, newPhone, page: blankPage }) => {
    const takes: Takes = { pictures: new Map(), findings: [] };
    for (const language of LANGUAGES) {
      await backend.control("reset");
      const phone = await newPhone();
      const cast = createCast(newPhone, backend, language);
      await walk({ ...(await openStage(phone, backend, language, takes)), bringOn: cast.bringOn });
      await Promise.all([phone.close(), cast.dismiss()]);
    }

    await blankPage.setViewportSize({ width: 1600, height: 1000 });
    for (const [scene, pictures] of takes.pictures) {
      await drawSheet(blankPage, pictures, `${FOLDER}/${topic}-${scene}.png`);
    }
    const findings = takes.findings.map((finding) => ({ ...finding, scene: `${topic}-${finding.scene}` }));
    await mkdir(`${FOLDER}/findings`, { recursive: true });
    await writeFile(
      `${FOLDER}/findings/${topic}.json`,
      JSON.stringify({ findings, unseenRoutes: takes.unseenRoutes }),
    );
  });
}
