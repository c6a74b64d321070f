import type { ReactNode } from "react";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";
import { GlyphButton } from "../../../uikit/buttons/GlyphButton";
import { FullScreenModal } from "../../../uikit/modals/FullScreenModal";
import { IconClose } from "../../../uikit/UiKit";

interface PickerModalProps {
  visible: boolean;
  title: string;
  onClose(): void;
  children: ReactNode;
}

export function PickerModal({ visible, title, onClose, children }: PickerModalProps) {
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

const useStyles = makeStyles(({ colors }) => ({
  header: { flexDirection: "row", alignItems: "center", gap: spacing.md, padding: spacing.lg },
  title: { flex: 1, color: colors.ink, fontSize: fontSize.lg, fontWeight: fontWeight.bold },
}));
