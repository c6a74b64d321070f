import { type Picture, releasePicture } from "../../platform/canvas";
import { loadSansSerif } from "../../platform/sansSerif";
import { removeTemp } from "../mediaFiles";
import { createDoc, type EditDoc } from "./document/editDoc";
import { loadCanvasImage, prepareEditSource } from "./editSource";
import type { PhotoEdit, PhotoEditTarget } from "./photoEdit";

export interface LoadedPhoto extends PhotoEdit {
  /** The decoded working copy. */
  image: Picture;
  /** The document of the earlier edit, when the editor goes on from there. */
  unchangedFrom: EditDoc | null;
  /** The working copy has left with a result, and is no longer this photo's to delete. */
  handOver(): void;
  /** Frees the picture, and deletes a working copy that was made for this opening and not handed over. */
  release(): void;
}

export async function openPhoto({ srcPath, edit }: PhotoEditTarget): Promise<LoadedPhoto> {
  await loadSansSerif();
  return (edit && (await reopen(edit))) ?? prepare(edit?.originalPath ?? srcPath, edit?.doc);
}

async function reopen(edit: PhotoEdit): Promise<LoadedPhoto | undefined> {
  try {
    const image = await loadCanvasImage(edit.sourcePath);
    return { ...edit, image, unchangedFrom: edit.doc, ...ownership(image, undefined) };
  } catch (error) {
    console.warn("[photoEdit] подготовленный кадр недоступен, готовлю заново", error);
    return undefined;
  }
}

async function prepare(originalPath: string, earlier: EditDoc | undefined): Promise<LoadedPhoto> {
  const { path, width, height } = await prepareEditSource(originalPath);
  const image = await loadCanvasImage(path).catch((error) => {
    void removeTemp(path);
    throw error;
  });
  const unchangedFrom = earlier?.source.width === width && earlier.source.height === height ? earlier : null;
  const doc = unchangedFrom ?? createDoc(width, height);
  return { originalPath, sourcePath: path, doc, image, unchangedFrom, ...ownership(image, path) };
}

function ownership(image: Picture, ownCopy: string | undefined): Pick<LoadedPhoto, "handOver" | "release"> {
  let isKept = false;
  return {
    handOver() {
      isKept = true;
    },
    release() {
      releasePicture(image);
      if (ownCopy !== undefined && !isKept) void removeTemp(ownCopy);
    },
  };
}
