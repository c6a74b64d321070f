import { documentDir, exists, isDir, mkdir, move, unlink } from "../../platform/files";
import { mediaRootFor, requireAccountScope } from "../../session/account/accountScope";
import { chatDataPorts } from "../ports";
import { safeName } from "./safeName";

const DOCUMENTS_SEGMENT = "/Documents/";

export async function mediaDirFor(conversationId: string): Promise<string> {
  return `${mediaRootFor(await requireAccountScope(), documentDir)}/${safeName(conversationId)}`;
}

async function thumbDirFor(conversationId: string): Promise<string> {
  return `${await mediaDirFor(conversationId)}/thumbs`;
}

/** This is the folder of the files that wait to be sent. No conversation's folder begins with a dot. */
export async function unsentDir(): Promise<string> {
  return `${mediaRootFor(await requireAccountScope(), documentDir)}/.unsent`;
}

/** The extension may stem from a file name that the sender chose, so it is checked like the name. */
export async function mediaPathFor(conversationId: string, name: string, extension: string): Promise<string> {
  return `${await mediaDirFor(conversationId)}/${safeName(name)}.${safeName(extension)}`;
}

export async function thumbPathFor(conversationId: string, name: string): Promise<string> {
  return `${await thumbDirFor(conversationId)}/${safeName(name)}.jpg`;
}

/** Creates the deepest directory of the conversation, and with it all above. */
export async function ensureMediaDir(conversationId: string): Promise<void> {
  const directory = await thumbDirFor(conversationId);
  if (!(await isDir(directory).catch(() => false))) await mkdir(directory);
}

/** The move itself replaces the target; deleting it beforehand would lose it to a move that fails. */
export async function moveReplacing(from: string, to: string): Promise<void> {
  if (from !== to) await move(from, to);
}

/** Stored paths outlive the place of the documents directory. Null when the path needs no moving. */
export function rebaseToDocumentDir(path: string, directory = documentDir): string | null {
  const start = path.indexOf(DOCUMENTS_SEGMENT);
  if (start < 0) return null;
  const rebased = `${directory.replace(/\/+$/, "")}/${path.slice(start + DOCUMENTS_SEGMENT.length)}`;
  return rebased === path ? null : rebased;
}

export async function removeConversationMedia(conversationId: string): Promise<void> {
  if (!conversationId) return;
  // Without an active account there is no directory to remove.
  const directory = await mediaDirFor(conversationId).catch(() => undefined);
  if (directory) await removeIfPresent(directory, "[chat] удаление медиатеки чата не удалось:");
}

/** Fails when files stay, so that the wipe which asks for this is tried again. */
export async function removeAccountMedia(accountId: string): Promise<void> {
  if (accountId) await remove(mediaRootFor(accountId, documentDir));
}

/** The analysis of a sound is kept beside it, and goes when it goes. */
export function analysisPathOf(mediaPath: string): string {
  return `${mediaPath}.analysis.json`;
}

export async function removeMediaFile(path: string): Promise<void> {
  for (const file of [path, analysisPathOf(path)])
    await removeIfPresent(file, "[chat] unlink медиафайла не удался:");
}

async function remove(path: string): Promise<void> {
  chatDataPorts.endPlaybackFrom(path);
  if (await exists(path)) await unlink(path);
}

const removeIfPresent = (path: string, warning: string) =>
  remove(path).catch((error) => console.warn(warning, error));
