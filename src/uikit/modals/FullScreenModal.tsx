import type { ReactNode } from "react";
import { useTheme } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";
import { AppModal } from "./AppModal";

interface FullScreenModalProps {
  visible: boolean;
  onRequestClose?(): unknown;
  children?: ReactNode;
}

export function FullScreenModal({ visible, onRequestClose, children }: FullScreenModalProps) {
  const { colors } = useTheme();
  return (
    <AppModal
      visible={visible}
      onRequestClose={onRequestClose}
      animationType="slide"
      presentationStyle="pageSheet"
    >
      {({ top, bottom }) => (
        <View style={{ flex: 1, paddingTop: top, paddingBottom: bottom, backgroundColor: colors.background }}>
          {children}
        </View>
      )}
    </AppModal>
  );
}
