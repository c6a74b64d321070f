import { locationMethods } from "./location";
import type { MethodName } from "../../src/wire/api";
import type { GroupAvatarMethods, StreakMethods } from "../../src/wire/chat";
import { accountMethods } from "./account";
import { accountProofMethods } from "./accountProof";
import { authMethods } from "./auth";
import { backupMethods } from "./backup";
import { chatMethods } from "./chat";
import { contactsMethods } from "./contacts";
import { e2eeMethods } from "./e2ee";
import { emptyMethods } from "./empty";
import { groupCallMethods } from "./groupCalls";
import { helpMethods } from "./help";
import { mediaMethods } from "./media";
import type { Service } from "./method";
import { phoneMethods } from "./phone";
import { updatesMethods } from "./updates";
import { usersMethods } from "./users";

/** This backend keeps neither streaks nor pictures of groups. */
type ServedName = Exclude<MethodName, keyof StreakMethods | keyof GroupAvatarMethods>;

export const methods: Service<ServedName> = {
  ...accountMethods,
  ...accountProofMethods,
  ...authMethods,
  ...backupMethods,
  ...chatMethods,
  ...contactsMethods,
  ...e2eeMethods,
  ...emptyMethods,
  ...groupCallMethods,
  ...helpMethods,
  ...locationMethods,
  ...mediaMethods,
  ...phoneMethods,
  ...updatesMethods,
  ...usersMethods,
};

export const isMethodName = (name: string): name is ServedName => Object.hasOwn(methods, name);
