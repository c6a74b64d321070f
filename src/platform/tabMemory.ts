import { phoneMemory } from "./internal/phoneMemory";
import { profile } from "./internal/profile";
import { isNode } from "./internal/runtime";

// What is kept here outlives a reload of the page, and ends with its tab. It is no place for secrets.

const keyFor = (key: string) => `${profile}:${key}`;

export function readTabItem(key: string): string | null {
  if (isNode) return phoneMemory<string>("tab").get(key) ?? null;
  return sessionStorage.getItem(keyFor(key));
}

export function setTabItem(key: string, text: string): void {
  if (isNode) phoneMemory<string>("tab").set(key, text);
  else sessionStorage.setItem(keyFor(key), text);
}

export function removeTabItem(key: string): void {
  if (isNode) phoneMemory<string>("tab").delete(key);
  else sessionStorage.removeItem(keyFor(key));
}
