/*
 * Registers the i18n bundles as a side effect of being imported.
 */
import { registerAllBundles } from "../../src/foundation/i18n/registerAllBundles";

registerAllBundles();
