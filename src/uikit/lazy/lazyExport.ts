import { type ComponentType, useCallback, useEffect, useState } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { singleFlight } from "../../foundation/async/singleFlight";
import { reloadIfUpdated } from "../../platform/update";

/** A component in a script that is fetched when it is first wanted. A load that failed may be tried again. */
export interface LazyExport<Props> {
  /** Undefined until a load has succeeded. */
  loaded(): ComponentType<Props> | undefined;
  load(): Promise<void>;
}

export type Importer<Props> = () => Promise<ComponentType<Props>>;

export function lazyExport<Props>(importer: Importer<Props>): LazyExport<Props> {
  let component: ComponentType<Props> | undefined;
  return {
    loaded: () => component,
    load: singleFlight(async () => {
      component ??= await importer();
    }),
  };
}

/** Not `React.lazy`: that remembers a failure for good, and keeps its fallback up for 300 ms at least. */
export function useLazyExport<Props>(source: LazyExport<Props>) {
  const [phase, setPhase] = useState<"loading" | "failed" | "loaded">(source.loaded() ? "loaded" : "loading");

  useEffect(() => {
    if (phase !== "loading") return;
    source.load().then(
      () => setPhase("loaded"),
      (error) => {
        console.warn("[app] a script did not load:", error);
        setPhase("failed");
      },
    );
  }, [source, phase]);

  const retry = useCallback(() => setPhase("loading"), []);
  /** An update may have removed the script, and then only a page that is loaded anew finds its successor. */
  const retryOnPress = useCallback(() => {
    retry();
    source.load().catch(() => bestEffort(reloadIfUpdated()));
  }, [source, retry]);
  return { Loaded: source.loaded(), hasFailed: phase === "failed", retry, retryOnPress };
}
