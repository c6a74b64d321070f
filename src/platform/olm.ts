import Olm from "@matrix-org/olm";
import wasmUrl from "@matrix-org/olm/olm.wasm?url";
import { nodeRequire } from "./internal/node";
import { isNode } from "./internal/runtime";

async function initInNode(): Promise<void> {
  const file = nodeRequire().resolve("@matrix-org/olm/olm.wasm");
  const wasmBinary = process.getBuiltinModule("node:fs").readFileSync(file);
  // The library adds handlers that throw every stray error again, which ends the test process unreported.
  const emitter: NodeJS.EventEmitter = process;
  const events = ["uncaughtException", "unhandledRejection"];
  const before = new Set(events.flatMap((event) => emitter.listeners(event)));
  const ready = Olm.init({ wasmBinary });
  for (const event of events) {
    for (const listener of emitter.listeners(event)) {
      if (!before.has(listener)) emitter.off(event, listener as () => void);
    }
  }
  await ready;
}

function init(): Promise<void> {
  // The library assigns to this global without declaring it, which a bundled module may not.
  Object.assign(globalThis, { OLM_OPTIONS: undefined });
  return isNode ? initInNode() : Olm.init({ locateFile: () => wasmUrl });
}

/** The library, with an `init` that knows where its code lies. Its classes exist only after that call. */
export const olmBuild: typeof Olm = Object.create(Olm, { init: { value: init } });
