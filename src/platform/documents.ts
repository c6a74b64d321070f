import { copy, mkdir } from "./files";
import { messageOf } from "./internal/errors";
import { safeBaseName } from "./internal/files/baseName";
import { pickedDir } from "./internal/files/picked";
import { uuid } from "./random";

export type LocalCopy = { status: "success"; localUri: string } | { status: "error"; copyError: string };

/** Every copy gets a folder of its own, so that two files of one name never take each other's place. */
export async function keepLocalCopy(file: { uri: string; fileName: string }): Promise<LocalCopy> {
  const folder = `${pickedDir}/${uuid()}`;
  const path = `${folder}/${safeBaseName(file.fileName)}`;
  try {
    await mkdir(folder);
    await copy(file.uri, path);
    return { status: "success", localUri: `file://${path}` };
  } catch (error) {
    return { status: "error", copyError: messageOf(error) };
  }
}
