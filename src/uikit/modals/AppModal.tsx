import { type ReactNode, useState } from "react";
import { useTheme } from "../../foundation/theme";
import {
  Dimensions,
  type LayoutChangeEvent,
  Modal,
  type ModalProps,
  StyleSheet,
  View,
} from "../../foundation/trackedToolkit";
import { moveFocusByArrows } from "../../platform/arrowKeys";
import {
  type EdgeInsets,
  initialWindowMetrics,
  type Metrics,
  SafeAreaProvider,
  useSafeAreaInsets,
} from "../../platform/safeArea";
import { styleModalWindows } from "./systemBars";

export interface AppModalProps {
  visible: boolean;
  onRequestClose?(): void;
  /** Its name for screen readers. Without one, that of the first heading in it. */
  label?: string;
  /** The arrow keys move among its controls. */
  isMenu?: boolean;
  transparent?: boolean;
  animationType?: "fade" | "slide";
  presentationStyle?: ModalProps["presentationStyle"];
  onDismiss?(): void;
  /** The window lies under the system bars; content given as a function learns how far. */
  children?: ReactNode | ((insets: EdgeInsets) => ReactNode);
}

const MAX_RECREATIONS = 3;

export function modalInitialMetrics(): Metrics {
  if (initialWindowMetrics) return initialWindowMetrics;
  const { width, height } = Dimensions.get("window");
  return { frame: { x: 0, y: 0, width, height }, insets: { top: 0, right: 0, bottom: 0, left: 0 } };
}

/** The host of every modal window. */
export function AppModal({ animationType = "fade", label, isMenu, children, ...window }: AppModalProps) {
  const { scheme } = useTheme();
  const [recreations, setRecreations] = useState(0);
  if (!window.visible && recreations > 0) setRecreations(0);

  // Now and then the platform lays a window out with no width, and only a new window helps.
  function recreateIfCollapsed({ nativeEvent }: LayoutChangeEvent) {
    if (nativeEvent.layout.width >= 1 || recreations >= MAX_RECREATIONS) return;
    console.warn(`[modal] окно нулевого размера — пересоздаю (${recreations + 1})`);
    setRecreations(recreations + 1);
  }

  return (
    <Modal
      {...window}
      key={recreations}
      aria-label={label}
      animationType={animationType}
      statusBarTranslucent
      navigationBarTranslucent
      onShow={() => styleModalWindows(scheme === "dark")}
    >
      <SafeAreaProvider initialMetrics={modalInitialMetrics()}>
        {/* Takes the first focus, which would otherwise ring the first row or raise a keyboard. */}
        <View
          tabIndex={0}
          style={styles.root}
          onLayout={recreateIfCollapsed}
          onKeyDown={isMenu ? moveFocusByArrows : undefined}
        >
          {typeof children === "function" ? <WithInsets render={children} /> : children}
        </View>
      </SafeAreaProvider>
    </Modal>
  );
}

function WithInsets({ render }: { render(insets: EdgeInsets): ReactNode }) {
  return render(useSafeAreaInsets());
}

const styles = StyleSheet.create({ root: { flex: 1, outlineWidth: 0, outlineStyle: "solid" } });
