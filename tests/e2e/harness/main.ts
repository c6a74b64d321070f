// A page for browser tests that need a part of the app without the rest. `?load=storage` loads
// `storage.harness.ts(x)` from this folder and offers its exports as `window.harness`.
import { testPlatform } from "../../../src/platform/testing";

// The fixture sets the phone up through this, as it does on the app's own page.
Object.assign(window, { testPlatform });

const harnesses = import.meta.glob("./*.harness.{ts,tsx}");

const name = new URLSearchParams(location.search).get("load");
const load = harnesses[`./${name}.harness.ts`] ?? harnesses[`./${name}.harness.tsx`];
if (!load) throw new Error(`There is no harness named ${name}.`);

void load().then((harness) => Object.assign(window, { harness }));
