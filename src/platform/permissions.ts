import {
  checkInBrowser,
  type Permission,
  type PermissionStatus,
  promptInBrowser,
} from "./internal/browserPermissions";
import { isNode } from "./internal/runtime";
import { scriptedAccess } from "./internal/scriptedAccess";

export type { Permission, PermissionStatus };

/** Never prompts. */
async function check(permission: Permission): Promise<PermissionStatus> {
  return scriptedAccess.statuses.get(permission) ?? (isNode ? "denied" : checkInBrowser(permission));
}

async function request(permission: Permission): Promise<PermissionStatus> {
  return (await requestMultiple([permission]))[permission] ?? "denied";
}

/** Prompts for those that can still be asked for, in one prompt where the browser has one for them. */
async function requestMultiple(list: readonly Permission[]): Promise<Record<string, PermissionStatus>> {
  const before = await Promise.all(list.map(check));
  const askable = list.filter((_, index) => before[index] === "denied");
  const allowed = await promptInBrowser(askable.filter((permission) => !answerByScript(permission)));
  const statuses: Record<string, PermissionStatus> = {};
  for (const permission of list) {
    statuses[permission] = allowed.includes(permission) ? "granted" : await check(permission);
  }
  return statuses;
}

/** In Node a prompt that the test has prepared no answer for is accepted. */
function answerByScript(permission: Permission): boolean {
  const answer = scriptedAccess.answers.get(permission) ?? (isNode ? "granted" : undefined);
  if (!answer) return false;
  scriptedAccess.answers.delete(permission);
  scriptedAccess.statuses.set(permission, answer);
  scriptedAccess.prompted.push(permission);
  return true;
}

export const Permissions = { check, request, requestMultiple };
