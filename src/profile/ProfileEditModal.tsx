/*
 * Edits the display name, user name and about text in a modal form. What the user types is held
 * apart from the stored props and laid over them field by field, so the props can change under an
 * open form. Saving sends only the differences; success closes the form, while failure shows an
 * alert and makes the next save send everything typed. Two refs outlive renders: one remembers
 * that failure, the other tells one opening of the form from the next.
 */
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
  /** Null until it has been read. */
  about: string | null;
  onClose(): void;
  /** Also called after a save that failed, of which the server may have stored a part. */
  onSaved(): void;
}

interface Profile {
  displayName: string;
  userName: string;
  about: string;
}

const USER_NAME_MAX_LENGTH = 32;

export function ProfileEditModal(props: ProfileEditModalProps) {
  const { visible, displayName, userName, about, onClose, onSaved } = props;
  // A field follows its stored value until the user types. The profile may load while the form is open, and after a
  // save that got half way the new name comes back from the server; neither may wipe what was typed.
  const [typed, setTyped] = useState<Partial<Profile>>({});
  const [isSaving, setSaving] = useState(false);
  const hasFailed = useRef(false);
  // Only the identity of this object matters: a save compares it to learn whether the form is
  // still in the opening it started from.
  const opening = useRef({});
  const userNameField = useRef<TextFieldRef>(null);
  const aboutField = useRef<TextFieldRef>(null);

  // Runs on closing as well as on opening, so a save begun before either change no longer matches
  // the current opening. Typed text is dropped only when the form opens.
  useEffect(() => {
    opening.current = {};
    if (visible) setTyped({});
  }, [visible]);

  // Falls back to the stored value only for a field that was not touched. A field cleared to ""
  // stays empty, since ?? passes over undefined and null but not over an empty string.
  const fieldProps = (field: keyof Profile, stored: string) => ({
    value: typed[field] ?? stored,
    onChangeText: (text: string) => setTyped((before) => ({ ...before, [field]: text })),
  });

  async function save(): Promise<void> {
    // An untouched name is undefined and passes; "  " trims to "" and is refused before any
    // request is made.
    if (typed.displayName?.trim() === "") return alertError(t("profile.nameEmpty"));
    const savedOpening = opening.current;
    await whileBusy(
      setSaving,
      async () => {
        // After a failure nobody knows how much the server has stored, so all that was typed is sent.
        await sendChanges(typed, hasFailed.current ? {} : { displayName, userName, about });
        hasFailed.current = false;
        // If the form was closed, or closed and opened again, while the requests ran, onClose
        // would shut a form this save does not belong to.
        if (opening.current === savedOpening) onClose();
      },
      (error) => {
        // Reopening the form does not reset this; only a save that succeeds does.
        hasFailed.current = true;
        alertFailure(error, t("profile.saveFailed"));
      },
    );
    onSaved();
  }

  return (
    <TitledModal visible={visible} title={t("profile.editTitle")} onClose={onClose}>
      <KeyboardFrame>
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.form}>
          <TextField
            label={t("profile.nameLabel")}
            {...fieldProps("displayName", displayName)}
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
            {...fieldProps("userName", userName)}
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
            {...fieldProps("about", about ?? "")}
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
 * Sends up to two requests in order, so a failure in the first keeps the second from starting, and
 * a failure in the second leaves the first already done. An empty `stored` makes each typed field
 * count as changed.
 */
async function sendChanges(
  typed: Partial<Profile>,
  stored: { [Field in keyof Profile]?: string | null },
): Promise<void> {
  const displayName = typed.displayName?.trim();
  const userName = typed.userName?.trim();
  const { about } = typed;
  // Spreading false adds no key, so unchanged fields are left out. The about text is compared
  // untrimmed: typed "" against a stored null differs and is sent, against a stored "" it is not.
  const fields = {
    ...(displayName !== undefined && displayName !== stored.displayName && { displayName }),
    ...(about !== undefined && about !== stored.about && { about }),
  };
  if (Object.keys(fields).length > 0) await accountApi.updateProfile(fields);
  // A user name that is untouched, or blank after trimming, is skipped without an error.
  if (userName && userName !== stored.userName) await accountApi.updateUsername(userName);
}

const styles = StyleSheet.create({
  form: { paddingHorizontal: spacing.lg, paddingBottom: spacing.lg },
  about: { minHeight: 120 },
});
