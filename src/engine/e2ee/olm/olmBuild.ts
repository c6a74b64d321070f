import type { olmBuild } from "../../../platform/olm";

export type OlmBuild = typeof olmBuild;

let chosenBuild: OlmBuild | undefined;
let initialisation: Promise<void> | undefined;

export function configureOlm(build: OlmBuild): void {
  if (chosenBuild && chosenBuild !== build) throw new Error("[olm] сборка libolm уже выбрана другая");
  chosenBuild = build;
}

/** Its classes exist only once `initOlm` has completed. */
export function getOlm(): OlmBuild {
  if (!chosenBuild) throw new Error("[olm] configureOlm не вызван: платформа не выбрала сборку libolm");
  return chosenBuild;
}

/** All callers share one initialisation; after a failed one the next call tries again. */
export async function initOlm(): Promise<void> {
  initialisation ??= getOlm()
    .init()
    .catch((error: unknown) => {
      initialisation = undefined;
      throw error;
    });
  return initialisation;
}
