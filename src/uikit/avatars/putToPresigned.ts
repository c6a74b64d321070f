/*
 * Measures a local file, refuses it if it is too big, and otherwise sends it in a single PUT that
 * counts as done only on a 2xx status. Measuring and sending have time limits of their own.
 */
import { errorMessageOf, nativeCodeOf } from "../../foundation/errors/errorMessage";
import { setTimer } from "../../platform/clock";
import { stat } from "../../platform/files";
import { transfer } from "../../platform/transfers";

const READ_TIMEOUT_MS = 10_000;
const UPLOAD_TIMEOUT_MS = 30_000;

/** Uploads a local file to a storage address that carries its own authorisation. */
export async function putToPresigned(
  uploadUrl: string,
  fileUri: string,
  maxBytes: number,
  contentType = "image/jpeg",
): Promise<void> {
  // Comes before the transfer so that nothing is sent of an oversized file; a size equal to
  // maxBytes still passes.
  const size = await sizeOf(fileUri);
  if (size > maxBytes) throw new Error(`Файл слишком большой: ${size} байт (максимум ${maxBytes})`);

  const { status } = await transfer({
    method: "PUT",
    url: uploadUrl,
    headers: { "Content-Type": contentType },
    fromPath: fileUri,
    timeoutMs: UPLOAD_TIMEOUT_MS,
  }).done.catch((error: unknown) => {
    if (nativeCodeOf(error) !== "TIMEOUT") throw error;
    throw new Error("Не удалось загрузить файл в хранилище: истёк тайм-аут загрузки", { cause: error });
  });
  // An answer with an error status does not reject the transfer by itself: 204 passes here, 403
  // throws.
  if (status < 200 || status > 299) throw new Error(`Не удалось загрузить файл в хранилище (HTTP ${status})`);
}

function sizeOf(fileUri: string): Promise<number> {
  return new Promise((resolve, reject) => {
    const fail = (reason: string) => reject(new Error(`Не удалось прочитать файл для загрузки: ${reason}`));
    // Races the stat below. A promise settles once, so whichever comes second changes nothing.
    const stopTimer = setTimer(() => fail("истёк тайм-аут чтения"), READ_TIMEOUT_MS);
    void stat(fileUri)
      .then(
        ({ size }) => resolve(size),
        (error) => fail(errorMessageOf(error)),
      )
      .finally(stopTimer);
  });
}
