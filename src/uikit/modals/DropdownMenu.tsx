import type { ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import { makeStyles, radius, spacing } from "../../foundation/theme";
import { ScrollView, StyleSheet } from "../../foundation/trackedToolkit";
import { AppModal } from "./AppModal";
import { Backdrop } from "./Backdrop";

interface DropdownMenuProps {
  visible: boolean;
  onClose(): unknown;
  /** For a page, which stands this far from the edges of a wide window. */
  margin?: number;
  /** `SheetItem` rows, each of which closes the menu itself. */
  children?: ReactNode;
}

/** Just under a screen's header. */
const TOP_OFFSET = 56;

export function DropdownMenu({ visible, onClose, margin = 0, children }: DropdownMenuProps) {
  const styles = useStyles();
  return (
    <AppModal isMenu label={t("screens.menu")} visible={visible} transparent onRequestClose={onClose}>
      {({ top, bottom }) => (
        <>
          <Backdrop color="rgba(0,0,0,0.15)" onPress={onClose} />
          <ScrollView
            style={[
              styles.card,
              { marginTop: top + TOP_OFFSET, marginRight: margin + spacing.md, marginBottom: bottom },
            ]}
          >
            {children}
          </ScrollView>
        </>
      )}
    </AppModal>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  card: {
    flexGrow: 0,
    alignSelf: "flex-end",
    minWidth: 220,
    marginLeft: spacing.md,
    paddingVertical: spacing.xs,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: radius.md,
    backgroundColor: colors.surface,
    boxShadow: "0 3px 12px rgba(0,0,0,0.18)",
    // A press beside the rows falls through to the backdrop.
    pointerEvents: "box-none",
  },
}));
