import { useEffect, useRef, useState } from "react";
import { alertError, alertFailure } from "../foundation/errors/alertFailure";
import { t } from "../foundation/i18n/translate";
import { spacing } from "../foundation/theme";
import { ScrollView, StyleSheet } from "../foundation/trackedToolkit";
import { whileBusy } from "../uikit/forms/busyFlag";
import { KeyboardFrame } from "../uikit/frames/KeyboardFrame";
import { TitledModal } from "../uikit/modals/TitledModal";
import { PrimaryButton, TextField, type TextFieldRef } from "../uikit/UiKit";
import { ABOUT_MAX_LENGTH, PROFILE_NAME_MAX_LENGTH } from "../wire/profile";
import { accountApi } from "./accountApi";

interface ProfileEditModalProps {
  visible: boolean;
  displayName: string;
  userName: string;
  about: string | null;
  onClose(): void;
  onSaved(): void;
}

interface Profile {
  displayName: string;
  userName: string;
  about: string;
}

const USER_NAME_MAX_LENGTH = 32;

export function ProfileEditModal({ visible, onClose, onSaved, ...props }: ProfileEditModalProps) {
  const stored: Profile = { ...props, about: props.about ?? "" };
  const [name, setName] = useDraft(stored.displayName, visible);
  const [userName, setUserName] = useDraft(stored.userName, visible);
  const [about, setAbout] = useDraft(stored.about, visible);
  const [isSaving, setSaving] = useState(false);
  const userNameField = useRef<TextFieldRef>(null);
  const aboutField = useRef<TextFieldRef>(null);

  async function save(): Promise<void> {
    const typed = { displayName: name.trim(), userName: userName.trim(), about };
    if (!typed.displayName) return alertError(t("profile.nameEmpty"));
    await whileBusy(
      setSaving,
      async () => {
        await sendChanges(stored, typed);
        onSaved();
        onClose();
      },
      (error) => alertFailure(error, t("profile.saveFailed")),
    );
  }

  return (
    <TitledModal visible={visible} title={t("profile.editTitle")} onClose={onClose}>
      <KeyboardFrame>
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.form}>
          <TextField
            label={t("profile.nameLabel")}
            value={name}
            onChangeText={setName}
            maxLength={PROFILE_NAME_MAX_LENGTH}
            autoCapitalize="words"
            returnKeyType="next"
            submitBehavior="submit"
            onSubmitEditing={() => userNameField.current?.focus()}
          />
          <TextField
            ref={userNameField}
            label={t("profile.usernameLabel")}
            hint={t("profile.usernameHint")}
            prefix="@"
            value={userName}
            onChangeText={setUserName}
            maxLength={USER_NAME_MAX_LENGTH}
            autoCapitalize="none"
            autoCorrect={false}
            returnKeyType="next"
            submitBehavior="submit"
            onSubmitEditing={() => aboutField.current?.focus()}
          />
          <TextField
            ref={aboutField}
            label={t("profile.aboutLabel")}
            hint={t("profile.aboutHint")}
            value={about}
            onChangeText={setAbout}
            maxLength={ABOUT_MAX_LENGTH}
            multiline
            style={styles.about}
          />
          <PrimaryButton title={t("common.save")} loading={isSaving} onPress={save} />
        </ScrollView>
      </KeyboardFrame>
    </TitledModal>
  );
}

/**
 * A field follows its stored value until the user types. The profile may load while the form is open, and after a
 * save that got half way the new name comes back from the server; neither may wipe what was typed.
 */
function useDraft(stored: string, visible: boolean) {
  const [typed, setTyped] = useState<string>();
  useEffect(() => {
    if (visible) setTyped(undefined);
  }, [visible]);
  return [typed ?? stored, setTyped] as const;
}

async function sendChanges(stored: Profile, { displayName, userName, about }: Profile): Promise<void> {
  const fields = {
    ...(displayName !== stored.displayName && { displayName }),
    ...(about !== stored.about && { about }),
  };
  if (Object.keys(fields).length > 0) await accountApi.updateProfile(fields);
  if (userName && userName !== stored.userName) await accountApi.updateUsername(userName);
}

const styles = StyleSheet.create({
  form: { paddingHorizontal: spacing.lg, paddingBottom: spacing.lg },
  about: { minHeight: 120 },
});
