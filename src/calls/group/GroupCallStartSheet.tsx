import { useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, spacing } from "../../foundation/theme";
import { Text } from "../../foundation/trackedToolkit";
import { BottomSheet } from "../../uikit/modals/BottomSheet";
import { SheetItem } from "../../uikit/modals/SheetItem";
import { IconBellOff, IconCall, IconUsers } from "../../uikit/UiKit";
import type { GroupCallRing } from "../../wire/phone";
import { MemberPicker } from "./MemberPicker";
import { startSheetOptions } from "./rules";

interface StartSheetProps {
  visible: boolean;
  /** The members other than the user. */
  others: readonly string[];
  ringMax: number | undefined;
  nameOf(userId: string): string;
  onStart(ring: GroupCallRing): void;
  onClose(): void;
}

/** Asks whom to ring before a group call starts. */
export function GroupCallStartSheet({ visible, others, ringMax, nameOf, onStart, onClose }: StartSheetProps) {
  const styles = useStyles();
  const [isPicking, setIsPicking] = useState(false);
  const { ringAll, pickMax } = startSheetOptions({ othersCount: others.length, ringMax });

  function close() {
    setIsPicking(false);
    onClose();
  }

  function start(ring: GroupCallRing) {
    onStart(ring);
    close();
  }

  return (
    <BottomSheet visible={visible} onClose={close} animationType="fade" sheetStyle={styles.sheet}>
      {isPicking ? (
        <MemberPicker
          title={t("groupCall.startPickTitle", { count: pickMax })}
          userIds={others}
          limit={pickMax}
          nameOf={nameOf}
          onRing={(userIds) => start({ type: "ringUsers", userIds })}
        />
      ) : (
        <>
          <SheetItem
            label={t("groupCall.ringAll", { count: others.length })}
            Icon={IconCall}
            disabled={ringAll !== "enabled"}
            onPress={() => start({ type: "ringAll" })}
          />
          {ringAll === "overLimit" && (
            <Text style={styles.hint}>{t("groupCall.ringAllHint", { count: pickMax })}</Text>
          )}
          <SheetItem
            label={t("groupCall.pick")}
            Icon={IconUsers}
            disabled={pickMax === 0}
            onPress={() => setIsPicking(true)}
          />
          <SheetItem
            label={t("groupCall.startQuiet")}
            Icon={IconBellOff}
            onPress={() => start({ type: "ringNone" })}
          />
        </>
      )}
    </BottomSheet>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  sheet: { maxHeight: "70%" },
  hint: {
    paddingHorizontal: spacing.lg,
    paddingBottom: spacing.sm,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
    color: colors.muted,
  },
}));
