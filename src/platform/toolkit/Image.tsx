/*
 * Chooses how a picture is shown and measured by its address. Files and data addresses go to
 * `LocalImage`, the rest to the web image; measuring and prefetching set apart files alone. The
 * static functions are attached to the component, as callers of React Native's `Image` expect.
 */
import { type ComponentRef, forwardRef } from "react";
import { Image as WebImage } from "react-native-web";
import { stat } from "../files";
import { measureImage } from "../images";
import { withAria } from "./aria";
import { isFile, LocalImage, type LocalImageProps } from "./LocalImage";

interface Size {
  width: number;
  height: number;
}

function localUriOf(source: LocalImageProps["source"]): string | undefined {
  const uri = typeof source === "object" && source !== null && "uri" in source ? source.uri : undefined;
  // Undefined for an asset number, a list of sources or an empty address, which the web image then
  // handles.
  return uri && (isFile(uri) || uri.startsWith("data:")) ? uri : undefined;
}

const FileAwareImage = forwardRef<ComponentRef<typeof WebImage>, LocalImageProps>(function Image(props, ref) {
  const uri = localUriOf(props.source);
  return uri ? (
    <LocalImage {...withAria(props)} ref={ref} uri={uri} />
  ) : (
    <WebImage {...withAria(props)} ref={ref} />
  );
});

/** As the picture is displayed: turned as its EXIF data asks. */
async function sizeOf(uri: string): Promise<Size> {
  const { width, height } = await (isFile(uri) ? measureImage(uri) : WebImage.getSize(uri));
  return { width, height };
}

function getSize(
  uri: string,
  onSize?: (width: number, height: number) => void,
  onFailure = (error: unknown) => console.warn("[image] the size could not be read", error),
): Promise<Size> | undefined {
  if (!onSize) return sizeOf(uri);
  // `onFailure` is the second argument, not a `catch`, so it hears of a failed measurement but not
  // of an error thrown by `onSize`.
  sizeOf(uri).then(({ width, height }) => onSize(width, height), onFailure);
  return undefined;
}

/** A file is at hand already; all there is to learn is whether it exists. */
async function prefetch(uri: string): Promise<boolean> {
  // Failure shows as a rejection; the answer is never `false`.
  await (isFile(uri) ? stat(uri) : WebImage.prefetch(uri));
  return true;
}

export const Image = Object.assign(FileAwareImage, {
  getSize,
  prefetch,
  resolveAssetSource: WebImage.resolveAssetSource,
});
