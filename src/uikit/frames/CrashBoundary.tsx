import { Component, type ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { ScrollView } from "../../foundation/trackedToolkit";
import { EmptyState, IconRefresh, PrimaryButton } from "../UiKit";

interface CrashBoundaryProps {
  children: ReactNode;
  /** A second button beside the one that draws the children anew. */
  wayOut?: ReactNode;
  onRetry?(): void;
}

/**
 * Where its children throw while they are drawn, the user gets a sentence and a way on, and all that stands outside
 * stays as it is. React writes the error to the console, and so into the log.
 */
export class CrashBoundary extends Component<CrashBoundaryProps, { crashed: boolean }> {
  override state = { crashed: false };

  static getDerivedStateFromError() {
    return { crashed: true };
  }

  private readonly retry = () => {
    this.props.onRetry?.();
    this.setState({ crashed: false });
  };

  override render() {
    const { children, wayOut } = this.props;
    return this.state.crashed ? <Crashed onRetry={this.retry} wayOut={wayOut} /> : children;
  }
}

function Crashed({ onRetry, wayOut }: { onRetry(): void; wayOut: ReactNode }) {
  const { colors } = useTheme();
  return (
    <ScrollView
      accessibilityRole="alert"
      style={{ backgroundColor: colors.background }}
      contentContainerStyle={{ flexGrow: 1 }}
    >
      <EmptyState
        icon={<IconRefresh color={colors.brand} size={32} />}
        title={t("screens.crashed")}
        hint={t("screens.crashedHint")}
        primaryAction={<PrimaryButton title={t("common.retry")} onPress={onRetry} />}
        secondaryAction={wayOut}
      />
    </ScrollView>
  );
}
