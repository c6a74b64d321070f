import type { ReactNode } from "react";
import { t } from "../../../foundation/i18n/translate";
import { useTheme } from "../../../foundation/theme";
import { ActivityIndicator } from "../../../foundation/trackedToolkit";
import { useMainNavigation } from "../../../routes/routes";
import { AuthStep } from "../../../uikit/UiKit";

interface ProofStepsProps {
  title: string;
  subtitle: string;
  /** The screen knows by now whether the account has a PIN. */
  isLoaded: boolean;
  /** The first step has none, and closes the screen instead. */
  onBack?(): void;
  children: ReactNode;
}

/** The frame of a screen in two steps, of which one takes the account's proof. */
export function ProofSteps({ title, subtitle, isLoaded, onBack, children }: ProofStepsProps) {
  const { colors } = useTheme();
  const navigation = useMainNavigation();
  return (
    <AuthStep
      align="top"
      title={title}
      subtitle={isLoaded ? subtitle : undefined}
      cancelLabel={t(onBack ? "security.passwordBack" : "common.cancel")}
      onCancel={onBack ?? (() => navigation.goBack())}
    >
      {isLoaded ? children : <ActivityIndicator color={colors.brand} />}
    </AuthStep>
  );
}
