/*
 * Stands in the composer's place and tells why the user may not write. For a restriction it also
 * has the user's own profile read again, without waiting for the result.
 */
import { useEffect } from "react";
import { rereadOwnProfile } from "../../../chatdata/directory/ownProfile";
import { fontSize, lineHeight, makeStyles } from "../../../foundation/theme";
import { Text } from "../../../foundation/trackedToolkit";
import { ThreadBottomPanel } from "../../frame/ThreadBottomPanel";
import { type ComposerBlock, composerBlockText } from "./composerBlock";

export function ComposerBlockBar({ block }: { block: ComposerBlock }) {
  const styles = useStyles();
  // The effect hangs on this boolean and not on block, so a new block object with the same kind
  // does not set off another read.
  const isRestricted = block.kind === "messageSendRestricted";
  // A moderator may have lifted it before its time.
  useEffect(() => {
    if (isRestricted) void rereadOwnProfile();
  }, [isRestricted]);

  return (
    <ThreadBottomPanel style={styles.panel}>
      <Text style={styles.text}>{composerBlockText(block)}</Text>
    </ThreadBottomPanel>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  panel: { alignItems: "center" },
  text: {
    flex: 1,
    color: colors.muted,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
    textAlign: "center",
  },
}));
