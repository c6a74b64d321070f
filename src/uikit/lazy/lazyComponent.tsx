import { useEffect } from "react";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { useLatest } from "../../foundation/useLatest";
import { type Importer, lazyExport, useLazyExport } from "./lazyExport";
import { SlowLoad } from "./SlowLoad";

/**
 * A heavy component whose script is fetched when it is first mounted; until then it draws nothing.
 * A script that is slow to come can be cancelled, and if it does not come, an alert offers to try again. `giveUp` runs
 * when the user would rather not.
 *
 *     const Gallery = lazyComponent(async () => (await import("./Gallery")).Gallery, (props) => props.onClose());
 */
export function lazyComponent<Props extends object>(
  importer: Importer<Props>,
  giveUp?: (props: Props) => void,
) {
  const source = lazyExport(importer);

  // biome-ignore lint/correctness/noComponentHookFactories: it is called once, where a module defines the component
  function Lazy(props: Props) {
    const { Loaded, hasFailed, retryOnPress } = useLazyExport(source);
    const latestProps = useLatest(props);

    useEffect(() => {
      if (hasFailed) offerRetry(retryOnPress, () => giveUp?.(latestProps.current));
    }, [hasFailed, retryOnPress, latestProps]);

    if (Loaded) return <Loaded {...props} />;
    return giveUp && !hasFailed ? <SlowLoad onCancel={() => giveUp(props)} /> : null;
  }

  return Object.assign(Lazy, { preload: source.load });
}

function offerRetry(retry: () => void, giveUp: () => void): void {
  Alert.alert(
    t("screens.loadFailed"),
    t("screens.loadFailedHint"),
    [
      { text: t("common.cancel"), style: "cancel", onPress: giveUp },
      { text: t("common.retry"), onPress: retry },
    ],
    { onDismiss: giveUp },
  );
}
