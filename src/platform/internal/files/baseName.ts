import { shortenedName } from "../../fileNames";

/** At four bytes a character, this stays within the 255 bytes that file systems allow. */
const MAX_CHARACTERS = 60;

/** Turns a name from outside into one harmless segment of a path. */
export function safeBaseName(name: string): string {
  const last = name.split(/[/\\]/).at(-1) ?? "";
  const plain = shortenedName(last.replace(/[\p{Cc}\p{Cf}<>:"|?*]/gu, "_"), MAX_CHARACTERS);
  return plain.replace(/^[.\s]+/, "").trimEnd() || "file";
}
