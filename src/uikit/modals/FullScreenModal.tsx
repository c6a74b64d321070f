/*
 * Shows a page in a window that slides in, padded by the system insets and the page column's
 * margin.
 */
import type { ReactNode } from "react";
import { useTheme } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";
import { usePageColumn } from "../frames/pageColumn";
import { AppModal } from "./AppModal";

interface FullScreenModalProps {
  visible: boolean;
  /**
   * There is no backdrop to press here, so only the platform's own request to close calls it.
   */
  onRequestClose?(): unknown;
  children?: ReactNode;
}

export function FullScreenModal({ visible, onRequestClose, children }: FullScreenModalProps) {
  const { colors } = useTheme();
  // The margin is applied as padding, so the background still reaches the window's edges while the
  // content keeps to the column.
  const paddingHorizontal = usePageColumn().margin;
  return (
    <AppModal
      visible={visible}
      onRequestClose={onRequestClose}
      animationType="slide"
      presentationStyle="pageSheet"
    >
      {({ top, bottom }) => (
        <View
          style={{
            flex: 1,
            paddingTop: top,
            paddingBottom: bottom,
            paddingHorizontal,
            backgroundColor: colors.background,
          }}
        >
          {children}
        </View>
      )}
    </AppModal>
  );
}
