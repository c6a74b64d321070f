import type { MethodName } from "../../src/wire/api";
import type { GroupAvatarMethods } from "../../src/wire/chat";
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
import { locationMethods } from "./location";
import { mediaMethods } from "./media";
import type { Service } from "./method";
import { paymentsMethods } from "./payments";
import { phoneMethods } from "./phone";
import { phoneCheckMethods } from "./phoneChecks";
import { streakMethods } from "./streaks";
import { updatesMethods } from "./updates";
import { usersMethods } from "./users";

/** This backend keeps no pictures of groups. */
type ServedName = Exclude<MethodName, keyof GroupAvatarMethods>;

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
  ...paymentsMethods,
  ...phoneCheckMethods,
  ...phoneMethods,
  ...streakMethods,
  ...updatesMethods,
  ...usersMethods,
};

export const isMethodName = (name: string): name is ServedName => Object.hasOwn(methods, name);
