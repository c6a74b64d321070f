import { type ComponentRef, forwardRef } from "react";
import type { ImageProps, ImageURISource } from "react-native";
import { Image as WebImage } from "react-native-web";
import { stat } from "../files";
import { measureImage } from "../images";
import { checkPictureHeader } from "../internal/pictures/header";
import { useFileUrl } from "../internal/useFileUrl";
import { withAria } from "./aria";

type Props = Omit<ImageProps, "onError"> & { onError?(event: { nativeEvent: { error: string } }): void };

interface Size {
  width: number;
  height: number;
}

const isFile = (uri: string) => uri.startsWith("file://");

function fileSourceOf(source: Props["source"]): ImageURISource | undefined {
  if (typeof source !== "object" || source === null || !("uri" in source)) return undefined;
  return source.uri && isFile(source.uri) ? source : undefined;
}

const FileAwareImage = forwardRef<ComponentRef<typeof WebImage>, Props>(function Image(props, ref) {
  const file = fileSourceOf(props.source);
  function fail(error: Error) {
    props.onError?.({ nativeEvent: { error: error.message } });
    props.onLoadEnd?.();
  }
  const url = useFileUrl(file?.uri ?? undefined, fail, checkPictureHeader);
  return <WebImage {...withAria(props)} ref={ref} source={file ? { ...file, uri: url } : props.source} />;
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
  sizeOf(uri).then(({ width, height }) => onSize(width, height), onFailure);
  return undefined;
}

/** A file is at hand already; all there is to learn is whether it exists. */
async function prefetch(uri: string): Promise<boolean> {
  await (isFile(uri) ? stat(uri) : WebImage.prefetch(uri));
  return true;
}

export const Image = Object.assign(FileAwareImage, {
  getSize,
  prefetch,
  resolveAssetSource: WebImage.resolveAssetSource,
});
