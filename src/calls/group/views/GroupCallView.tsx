/*
 * Turns the user's own state and the roster into one ordered list of tiles and hands it to the
 * layout that is chosen. The layouts are interchangeable because they take the same props. The
 * insets passed along keep their content clear of the header and the controls.
 */
import { useMemo } from "react";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../../platform/safeArea";
import { useIsWindowLow } from "../../../uikit/frames/useIsWindowLow";
import { CALL_UI } from "../../conference/callUi";
import type { GroupRosterEntry } from "../overlay/roster";
import { GroupCallGrid } from "./GroupCallGrid";
import { useGroupHeaderHeight } from "./GroupCallHeader";
import { GroupCallList } from "./GroupCallList";
import { GroupCallStage } from "./GroupCallStage";
import type { GroupCallLayout } from "./layoutStore";
import { buildGroupTiles, type GroupCallSelf } from "./tiles";

/**
 * Room kept free for the controls, with the smaller value for a low window. These are fixed
 * numbers, while the header's height comes from a hook.
 */
const GROUP_BAR_HEIGHT = 96;
const LOW_GROUP_BAR_HEIGHT = 64;

/**
 * The keys must cover GroupCallLayout, or the lookup below yields no component.
 */
const LAYOUTS = { grid: GroupCallGrid, stage: GroupCallStage, list: GroupCallList };

interface GroupCallViewProps {
  me: GroupCallSelf;
  roster: readonly GroupRosterEntry[];
  nameOf(userId: string): string;
  layout: GroupCallLayout;
}

/** The participants. The header and the controls lie over its upper and lower edge. */
export function GroupCallView({ me, roster, nameOf, layout }: GroupCallViewProps) {
  const insets = useSafeAreaInsets();
  // The list is kept while both objects stay the same, so a parent that builds a new me in each
  // render defeats the memo.
  const tiles = useMemo(() => buildGroupTiles(me, roster), [me, roster]);
  const headerHeight = useGroupHeaderHeight();
  const barHeight = useIsWindowLow() ? LOW_GROUP_BAR_HEIGHT : GROUP_BAR_HEIGHT;
  // Another layout is another component type, so switching unmounts the old one. The stage forgets
  // its last speaker that way.
  const Layout = LAYOUTS[layout];
  return (
    <View style={[StyleSheet.absoluteFill, { backgroundColor: CALL_UI.audioBg }]}>
      <Layout
        tiles={tiles}
        nameOf={(tile) => nameOf(tile.userId)}
        avatarNameOf={(tile) => (tile.isMe ? me.name : nameOf(tile.userId))}
        contentTop={insets.top + headerHeight + spacing.sm}
        contentBottom={insets.bottom + barHeight + spacing.md}
      />
    </View>
  );
}
