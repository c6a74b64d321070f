/*
 * Puts a header row above the caller's children inside a full-screen modal. The cross and the
 * modal's own close request lead to the same onClose. No state is kept here, so the caller has to
 * answer onClose by passing visible as false.
 */
import type { ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { GlyphButton } from "../buttons/GlyphButton";
import { IconClose } from "../icons/actions";
import { FullScreenModal } from "./FullScreenModal";

interface TitledModalProps {
  visible: boolean;
  title: string;
  onClose(): void;
  children: ReactNode;
}

/** A page over the whole screen, with its title and a cross in the corner. */
export function TitledModal({ visible, title, onClose, children }: TitledModalProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <FullScreenModal visible={visible} onRequestClose={onClose}>
      <View style={styles.header}>
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
        <GlyphButton
          Icon={IconClose}
          color={colors.muted}
          size={24}
          label={t("common.close")}
          onPress={onClose}
        />
      </View>
      {children}
    </FullScreenModal>
  );
}

/**
 * The title takes the width that the cross and the gap leave, so a long one wraps inside its own
 * column.
 */
const useStyles = makeStyles(({ colors }) => ({
  header: { flexDirection: "row", alignItems: "center", gap: spacing.md, padding: spacing.lg },
  title: { flex: 1, color: colors.ink, fontSize: fontSize.lg, fontWeight: fontWeight.bold },
}));
