import type { MethodName } from "../../src/wire/api";
import { accountMethods } from "./account";
import { authMethods } from "./auth";
import { chatMethods } from "./chat";
import { contactsMethods } from "./contacts";
import { e2eeMethods } from "./e2ee";
import { emptyMethods } from "./empty";
import { helpMethods } from "./help";
import type { Service } from "./method";
import { updatesMethods } from "./updates";
import { usersMethods } from "./users";

export const methods: Service<MethodName> = {
  ...accountMethods,
  ...authMethods,
  ...chatMethods,
  ...contactsMethods,
  ...e2eeMethods,
  ...emptyMethods,
  ...helpMethods,
  ...updatesMethods,
  ...usersMethods,
};

export const isMethodName = (name: string): name is MethodName => Object.hasOwn(methods, name);
