/*
 * Turns an importer into a component that can be put in a route table before its script is there.
 * Each call of `lazyScreen` makes one source, which the drawn component reads through
 * `useLazyExport` and which `preload` can start early. While the script is on its way a spinner is
 * shown. After a failure there is a page that tries again on a press or when `onReturn` fires.
 */
import { useEffect } from "react";
import { t } from "../../foundation/i18n/translate";
import { onReturn } from "../../foundation/onReturn";
import { useTheme } from "../../foundation/theme";
import { ActivityIndicator, ScrollView, StyleSheet, View } from "../../foundation/trackedToolkit";
import { type Importer, lazyExport, useLazyExport } from "../../uikit/lazy/lazyExport";
import { EmptyState, IconRefresh, PrimaryButton } from "../../uikit/UiKit";
import { WayOut } from "./WayOut";

/** A screen whose script is fetched when its route first opens. */
export function lazyScreen(importer: Importer<object>) {
  // Made outside the component, so that a screen which is closed and opened again, or was
  // preloaded, uses the same source instead of starting with a new one.
  const source = lazyExport(importer);

  // biome-ignore lint/correctness/noComponentHookFactories: it is called once, where a module defines the component
  function LazyScreen() {
    const { Loaded, hasFailed, retry, retryOnPress } = useLazyExport(source);
    // What has loaded is looked at first, so it is drawn whatever the failure flag says.
    if (Loaded) return <Loaded />;
    return hasFailed ? <LoadFailed retry={retry} retryOnPress={retryOnPress} /> : <Loading />;
  }

  // The `preload` of a route entry looks for this property on the screen, so a table can start the
  // fetch without drawing anything.
  return Object.assign(LazyScreen, { preload: source.load });
}

function Loading() {
  const { colors } = useTheme();
  return (
    <View style={styles.centre}>
      <ActivityIndicator color={colors.brand} />
    </View>
  );
}

function LoadFailed({ retry, retryOnPress }: { retry(): void; retryOnPress(): void }) {
  const { colors } = useTheme();
  // What `onReturn` gives back becomes the effect's cleanup. Since this page is mounted only while
  // the fetch stands as failed, a loaded or loading screen does not listen.
  useEffect(() => onReturn(retry), [retry]);
  return (
    <ScrollView style={{ backgroundColor: colors.background }} contentContainerStyle={{ flexGrow: 1 }}>
      <EmptyState
        icon={<IconRefresh color={colors.brand} size={32} />}
        title={t("screens.loadFailed")}
        hint={t("screens.loadFailedHint")}
        primaryAction={<PrimaryButton title={t("common.retry")} onPress={retryOnPress} />}
        secondaryAction={<WayOut />}
      />
    </ScrollView>
  );
}

const styles = StyleSheet.create({ centre: { flex: 1, alignItems: "center", justifyContent: "center" } });
