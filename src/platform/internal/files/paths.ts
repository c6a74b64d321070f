import { PlatformError } from "../../nativeModule";
import { profile } from "../profile";

export const rootDir = `/${profile}`;
export const documentDir = `${rootDir}/Documents`;
export const cacheDir = `${rootDir}/Caches`;

/** The plain form of a path or a "file://" address. Refuses one that leaves the profile's own folder. */
export function resolvePath(given: string): string {
  const plain = given.replace(/^file:\/\//, "");
  const names: string[] = [];
  for (const name of plain.split("/")) {
    if (name === "..") names.pop();
    else if (name !== "" && name !== ".") names.push(name);
  }
  if (!plain.startsWith("/") || names[0] !== profile) {
    throw new PlatformError("EINVAL", `EINVAL: ${given} lies outside the app's files`);
  }
  return `/${names.join("/")}`;
}

export const parentOf = (path: string) => path.slice(0, path.lastIndexOf("/"));
export const nameOf = (path: string) => path.slice(path.lastIndexOf("/") + 1);
