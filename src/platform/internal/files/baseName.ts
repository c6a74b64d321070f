/** At four bytes a character, this stays within the 255 bytes that file systems allow. */
const MAX_CHARACTERS = 60;

/** A name from outside as one harmless step of a path. A long one keeps its end, and so its extension. */
export function safeBaseName(name: string): string {
  const last = name.split(/[/\\]/).at(-1) ?? "";
  const plain = [...last.replace(/[\p{Cc}\p{Cf}<>:"|?*]/gu, "_")].slice(-MAX_CHARACTERS).join("");
  return plain.replace(/^[.\s]+/, "").trimEnd() || "file";
}
