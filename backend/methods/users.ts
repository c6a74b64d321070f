/*
 * Looks users up on behalf of the calling account: cards for a list of ids, one full profile, or
 * statuses. The account goes to the helpers together with the target, so each answer is made for
 * that viewer.
 */
import { MAX_USERS_PER_LOOKUP } from "../../src/wire/constants";
import type { UsersMethods } from "../../src/wire/users";
import { resolveUser } from "../accounts/accounts";
import { cardsOf, foreignFullUser, ownFullUser } from "../accounts/cards";
import { statusOf } from "../contacts/presence";
import { id, inputUser, list, object, queryList } from "../core/checks";
import type { Service } from "./method";

export const usersMethods: Service<keyof UsersMethods> = {
  "users.getUsers": {
    verb: "GET",
    conditional: true,
    input: object({ id: queryList(id, MAX_USERS_PER_LOOKUP) }),
    run: ({ backend, account }, input) => cardsOf(backend, input.id, account),
  },
  "users.getFullUser": {
    verb: "POST",
    input: object({ id: inputUser }),
    // The comparison is by object identity: the own profile is built only when resolveUser returns
    // the very account object that the caller carries.
    run(caller, input) {
      const { backend, account } = caller;
      const user = resolveUser(caller, input.id);
      return { fullUser: user === account ? ownFullUser(backend, account) : foreignFullUser(user, account) };
    },
  },
  "users.getStatuses": {
    verb: "POST",
    input: object({ userIds: list(id) }),
    // One entry comes back for each requested id, in the same order, duplicates included.
    run: ({ backend, account }, { userIds }) => ({
      statuses: userIds.map((userId) => ({ userId, status: statusOf(backend, userId, account) })),
    }),
  },
};
