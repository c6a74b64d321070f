/*
 * Builds the user requests on a transport passed in, and binds them once to the app's own. A
 * lookup cleans the ids, splits them into batches and joins the answers into one flat list.
 */
import { chunks } from "../../foundation/lists";
import { INPUT_USER_SELF } from "../../session/account/inputUser";
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { MAX_USERS_PER_LOOKUP } from "../../wire/constants";
import type { FullUser, InputUser, UserCard } from "../../wire/records";

export const USERS_BATCH_LIMIT = MAX_USERS_PER_LOOKUP;

/**
 * Null, undefined and empty ids become `[]`, which `flatMap` drops; the `Set` keeps the first of
 * each id, in order.
 */
export function distinctUserIds(userIds: readonly (string | null | undefined)[]): string[] {
  return [...new Set(userIds.flatMap((userId) => userId || []))];
}

export function createUsersApi(transport: ApiTransport) {
  async function getFullUser(id: InputUser = INPUT_USER_SELF): Promise<FullUser> {
    return (await transport.post("/api/users.getFullUser", { id })).data.fullUser;
  }

  return {
    async getUsers(userIds: readonly string[]): Promise<UserCard[]> {
      const batches = chunks(distinctUserIds(userIds), USERS_BATCH_LIMIT);
      // Batches run in parallel, yet the answers keep batch order. One failed batch rejects the
      // whole lookup.
      const answers = await Promise.all(
        batches.map((id) => transport.get("/api/users.getUsers", { params: { id } })),
      );
      return answers.flatMap((answer) => answer.data);
    },
    getFullUser,
    getSelf: () => getFullUser(INPUT_USER_SELF),
  };
}

export const usersApi = createUsersApi(apiTransport);
