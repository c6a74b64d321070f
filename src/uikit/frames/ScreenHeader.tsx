/*
 * Draws a screen's top row, with a title that can give way to a connecting line and an optional
 * element at the right. A given search lays a field over that row instead of replacing it, so the
 * row stays mounted and keeps giving the header its height.
 */
import type { ReactNode } from "react";
import { useIsConnecting } from "../../chatdata/connection/connectionStore";
import { makeStyles, spacing } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { InertView } from "../../platform/inertView";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { SearchField, type SearchFieldProps } from "../fields/SearchField";
import { Appear } from "../motion/Appear";
import { ConnectingTitle } from "./ConnectingTitle";

export type HeaderSearchProps = Pick<
  SearchFieldProps,
  "value" | "onChangeText" | "placeholder" | "onClose" | "closeLabel"
>;

interface ScreenHeaderProps {
  title: string;
  right?: ReactNode;
  /** When absent, the header follows the app's connection. */
  connecting?: boolean;
  /** While given, a search field covers the header. */
  search?: HeaderSearchProps;
}

/**
 * An explicit connecting value, false included, wins over the store; only null or undefined falls
 * back to it.
 */
export function ScreenHeader({ title, right, connecting, search }: ScreenHeaderProps) {
  const styles = useStyles();
  // The inset is a margin outside the header, so the search layer, which fills the header, stays
  // below the status bar too.
  const { top } = useSafeAreaInsets();
  const isConnecting = useIsConnecting();
  // The presence of the search object counts, not its text: an empty value still covers the row
  // and makes it inert and hidden from screen readers.
  const isSearching = search !== undefined;
  return (
    <View style={[styles.header, { marginTop: top }]}>
      <InertView inert={isSearching} aria-hidden={isSearching} style={styles.row}>
        <ConnectingTitle title={title} connecting={connecting ?? isConnecting} />
        {right}
      </InertView>
      {search && <HeaderSearch {...search} />}
    </View>
  );
}

/**
 * Mounted only while searching, so autoFocus takes effect at each opening. The opaque background
 * hides the title beneath.
 */
function HeaderSearch(props: HeaderSearchProps) {
  const styles = useStyles();
  return (
    <Appear fromX={32} style={[StyleSheet.absoluteFill, styles.search]}>
      <SearchField {...props} autoFocus />
    </Appear>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  header: { overflow: "hidden" },
  row: {
    // As high as with a button in it, so that titles stand on one line from screen to screen.
    minHeight: 44 + 2 * spacing.sm,
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
  },
  search: { justifyContent: "center", paddingHorizontal: spacing.sm, backgroundColor: colors.background },
}));
