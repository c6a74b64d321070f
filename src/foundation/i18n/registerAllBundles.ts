import { bundleOf } from "./bundles";
import { SUPPORTED_LANGUAGES } from "./languages";
import { registerBaseBundle } from "./translate";

/** Runs first at start-up: until then `t` has no text to give. */
export function registerAllBundles(): void {
  for (const language of SUPPORTED_LANGUAGES) registerBaseBundle(language, bundleOf(language));
}
