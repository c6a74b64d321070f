/*
 * Changes names, descriptions and avatars, and answers the changes with withPts. A group avatar
 * takes two calls: one opens slots for the full and the small picture, the other makes an avatar
 * id the group's own. Both look the group up through managedGroup.
 */
import type { GroupAvatarMethods } from "../../src/wire/chat";
import { ABOUT_MAX_LENGTH, PROFILE_NAME_MAX_LENGTH, type ProfileMethods } from "../../src/wire/profile";
import { updateProfile, updateUserName } from "../accounts/profile";
import { managedGroup, setGroupAvatar } from "../chats/groups";
import { id, name, object, optional, positive, text, where } from "../core/checks";
import { openAvatarSlots } from "../files/avatars";
import { withPts } from "../updates/log";
import type { Service } from "./method";

/** What users and groups show of themselves. */
export const profileMethods: Service<keyof ProfileMethods | keyof GroupAvatarMethods> = {
  "account.updateProfile": {
    verb: "POST",
    input: object({
      displayName: optional(name(PROFILE_NAME_MAX_LENGTH)),
      about: optional(where(text, ({ length }) => length <= ABOUT_MAX_LENGTH)),
    }),
    // The limit on about uses the string's length, which counts UTF-16 units, so one emoji can
    // take two or more.
    run(caller, fields) {
      updateProfile(caller, fields);
      return withPts(caller);
    },
  },
  "account.updateUsername": {
    verb: "POST",
    input: object({ userName: text }),
    run(caller, { userName }) {
      updateUserName(caller, userName);
      return withPts(caller);
    },
  },
  "chat.uploadAvatar": {
    verb: "POST",
    input: object({ conversationId: id, sizeFull: positive, sizeSmall: positive }),
    // managedGroup is evaluated before the slots are opened, so its refusal leaves none behind.
    run: (caller, { conversationId, ...sizes }) =>
      openAvatarSlots(caller.backend, caller.origin, managedGroup(caller, conversationId).id, sizes),
  },
  "chat.updateAvatar": {
    verb: "POST",
    input: object({ conversationId: id, avatarId: id }),
    run(caller, { conversationId, avatarId }) {
      // The group is checked again because this is a request of its own, and the caller's standing
      // may have changed since the upload.
      setGroupAvatar(caller.backend, managedGroup(caller, conversationId), avatarId);
      return withPts(caller);
    },
  },
};
