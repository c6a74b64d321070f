// This folder holds what users show of themselves and pay for: the own profile with its photo, link and number,
// moods, streaks and payments.

import { useCallback, useReducer, useState } from "react";
import { usersApi } from "../chatdata/directory/usersApi";
import { bestEffort } from "../foundation/async/bestEffort";
import { untilDone } from "../foundation/async/retries";
import { alertFailure } from "../foundation/errors/alertFailure";
import { t } from "../foundation/i18n/translate";
import { useFocusEffect } from "../platform/navigation";
import { useMainNavigation } from "../routes/routes";
import { LogoutSheet } from "../security/devices/LogoutSheet";
import { useAuthStore } from "../session/account/authStore";
import type { AuthUser } from "../session/account/authUser";
import { deleteAvatar } from "../uikit/avatars/avatarApi";
import { whileBusy } from "../uikit/forms/busyFlag";
import { SettingsPage } from "../uikit/frames/SettingsPage";
import { IconTrash } from "../uikit/UiKit";
import { AvatarSourceSheet } from "./avatar/AvatarSourceSheet";
import { MoodSection } from "./moods/MoodSection";
import { ProfileEditModal } from "./ProfileEditModal";
import { ProfileHero } from "./ProfileHero";
import { ProfileLinkSheet } from "./ProfileLinkSheet";
import { profileLinkFor } from "./profileLinks";
import { DetailsPanel, LinkPanel, PhonePanel, SignOutPanel } from "./profilePanels";

/**
 * One value holds whichever overlay is open, so two of them cannot be visible together; undefined
 * means none.
 */
type Overlay = "edit" | "link" | "photo" | "signOut";

/**
 * Only the presence of a number counts, so an empty string gives the same text as null.
 */
export function resolveProfileStatus(user: Pick<AuthUser, "phoneNumber">): string {
  return t(user.phoneNumber ? "profile.phoneVerified" : "profile.noPhone");
}

/**
 * Takes the user from the session store and the about text from useFullProfile, and hands both to
 * the panels and the edit form. Changes to the user go through the store, so the hero, the panels
 * and the link follow without being told.
 */
export function ProfileScreen() {
  const { navigate } = useMainNavigation();
  const user = useAuthStore((state) => state.user);
  const { about, reload } = useFullProfile();
  const [overlay, setOverlay] = useState<Overlay>();
  const [isDeletingPhoto, setDeletingPhoto] = useState(false);
  const [isSigningOut, setSigningOut] = useState(false);
  // Has to stay below the hooks, which React needs in the same order on each render. It covers
  // renders in which the store has no user.
  if (!user) return null;

  const close = () => setOverlay(undefined);

  // The result of the deletion goes straight into updateUser. The busy flag is passed to the hero,
  // which then shows a spinner and ignores taps on the photo.
  const deletePhoto = () =>
    whileBusy(
      setDeletingPhoto,
      () => deleteAvatar().then(useAuthStore.getState().updateUser),
      (error) => alertFailure(error, t("profile.avatarDeleteFailed")),
    );
  // Offered in the photo sheet only while the user has an avatarId.
  const deleteItem = {
    key: "delete",
    label: t("common.delete"),
    Icon: IconTrash,
    destructive: true,
    onPress: deletePhoto,
  };

  // The sheet closes first, and the sign-out panel shows the progress instead. The flag is cleared
  // in finally, so a sign-out that fails does not leave the panel busy.
  function signOut(wipeData: boolean): void {
    close();
    setSigningOut(true);
    bestEffort(
      useAuthStore
        .getState()
        .clearAuth({ wipeData })
        .finally(() => setSigningOut(false)),
    );
  }

  return (
    <>
      <SettingsPage>
        <ProfileHero
          name={user.displayName}
          userId={user.id}
          avatarId={user.avatarId}
          status={resolveProfileStatus(user)}
          busy={isDeletingPhoto}
          onPhoto={() => setOverlay("photo")}
          onEdit={() => setOverlay("edit")}
        />
        <MoodSection userId={user.id} />
        <DetailsPanel user={user} about={about} />
        <LinkPanel onPress={() => setOverlay("link")} />
        <PhonePanel phoneNumber={user.phoneNumber} />
        <SignOutPanel busy={isSigningOut} onPress={() => setOverlay("signOut")} />
      </SettingsPage>
      <ProfileEditModal
        visible={overlay === "edit"}
        displayName={user.displayName}
        userName={user.userName}
        about={about}
        onClose={close}
        onSaved={reload}
      />
      <ProfileLinkSheet
        visible={overlay === "link"}
        userName={user.userName}
        link={profileLinkFor(user.userName)}
        onClose={close}
      />
      <AvatarSourceSheet
        visible={overlay === "photo"}
        title={t("profile.photoMenuTitle")}
        extraItems={user.avatarId ? [deleteItem] : []}
        onClose={close}
        onPicked={(uri) => navigate("AvatarEdit", { uri })}
      />
      <LogoutSheet visible={overlay === "signOut"} onCancel={close} onConfirm={signOut} />
    </>
  );
}

/** Reads the own record at each focus. The session keeps all of it but the text about the user. */
function useFullProfile() {
  // Null means not read yet, while "" means read and empty. The edit form relies on the
  // difference: it compares typed text with this value.
  const [about, setAbout] = useState<string | null>(null);
  // The number itself is of no interest. Calling reload raises it, which gives the focus effect
  // below a new callback, so the record is read again while the screen stays in focus.
  const [reading, reload] = useReducer((count: number) => count + 1, 0);
  // The empty dependency list keeps this function the same across renders. A new one each time
  // would change the focus callback, and since a reading sets state, reading would start over and
  // over.
  const read = useCallback(async () => {
    const fullUser = await usersApi.getSelf();
    // A record without the text becomes "", so null is left to mean that no reading has finished.
    setAbout(fullUser.about ?? "");
    useAuthStore.getState().updateUser(fullUser);
  }, []);
  useFocusEffect(
    // biome-ignore lint/correctness/useExhaustiveDependencies: each number stands for a reading of its own
    useCallback(() => untilDone(read, "ProfileScreen: не удалось обновить профиль"), [read, reading]),
  );
  return { about, reload };
}
