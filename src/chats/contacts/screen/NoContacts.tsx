/*
 * Tells the user that there are no contacts, in words that depend on whether the account has a
 * phone number.
 */
import { t } from "../../../foundation/i18n/translate";
import { useTheme } from "../../../foundation/theme";
import { useAuthStore } from "../../../session/account/authStore";
import { EmptyState, IconUsers, PrimaryButton } from "../../../uikit/UiKit";
import { resolveContactsEmptyCopy } from "./screenRules";

/**
 * A missing user counts as having no number.
 */
export function useHasPhoneNumber(): boolean {
  return useAuthStore(({ user }) => Boolean(user?.phoneNumber));
}

/**
 * Without `onFind` there is no button, as when the contacts tab is empty but requests exist.
 */
export function NoContacts({ onFind }: { onFind?(): void }) {
  const { colors } = useTheme();
  const { title, hint } = resolveContactsEmptyCopy(useHasPhoneNumber());
  return (
    <EmptyState
      title={title}
      hint={hint}
      icon={<IconUsers color={colors.brand} size={32} />}
      primaryAction={onFind && <PrimaryButton title={t("contacts.findByUsername")} onPress={onFind} />}
    />
  );
}
