/*
 * Joins the method groups into the one table that maps a wire name to its verb, input check and
 * run function. The type of the table makes the compiler demand an entry for each name in
 * MethodName, and isMethodName tells whether a string is such a name.
 */
import type { MethodName } from "../../src/wire/api";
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
import { linkingMethods } from "./linking";
import { locationMethods } from "./location";
import { mediaMethods } from "./media";
import type { Service } from "./method";
import { moodMethods } from "./moods";
import { paymentsMethods } from "./payments";
import { phoneMethods } from "./phone";
import { phoneCheckMethods } from "./phoneChecks";
import { primarySwitchMethods } from "./primarySwitch";
import { profileMethods } from "./profile";
import { reportMethods } from "./reports";
import { serviceMethods } from "./service";
import { stickersMethods } from "./stickers";
import { streakMethods } from "./streaks";
import { updatesMethods } from "./updates";
import { usersMethods } from "./users";

/**
 * The order matters only if two groups share a name: the later spread would then silently replace
 * the earlier entry. So keep each method in one group.
 */
export const methods: Service<MethodName> = {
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
  ...linkingMethods,
  ...mediaMethods,
  ...moodMethods,
  ...profileMethods,
  ...paymentsMethods,
  ...phoneCheckMethods,
  ...phoneMethods,
  ...streakMethods,
  ...primarySwitchMethods,
  ...reportMethods,
  ...serviceMethods,
  ...stickersMethods,
  ...updatesMethods,
  ...usersMethods,
};

/**
 * hasOwn looks at the table's own keys alone. "toString" gives false, whereas the in operator
 * would find it on the prototype and accept it as a method.
 */
export const isMethodName = (name: string): name is MethodName => Object.hasOwn(methods, name);
