import { useAuthStore } from "../../session/account/authStore";
import { readUntilKnown } from "../../session/account/stay";
import { usersApi } from "./usersApi";

/** For what no update tells of, such as a moderator's restriction. Never fails. */
export const rereadOwnProfile = readUntilKnown(
  async () => useAuthStore.getState().updateUser(await usersApi.getSelf()),
  "[auth] свой профиль не перечитан:",
);
