import { useMemo } from "react";
import { useTheme } from "../../foundation/theme";
import { Image, type ImageStyle, type StyleProp, StyleSheet, View } from "../../foundation/trackedToolkit";
import { toBase64 } from "../../platform/base64";
import { decodeBlurhash } from "../../platform/images";

/** The hash holds a few smooth waves, so a tiny picture that is stretched looks the same as a large one. */
const SIDE = 12;
const BMP_HEADER_BYTES = 54;

/** Fills its parent with the blurred stand-in of a picture, or with a plain colour when there is no valid hash. */
export function BlurhashImage({ hash, style }: { hash: string | undefined; style?: StyleProp<ImageStyle> }) {
  const backgroundColor = useTheme().colors.surfaceMuted;
  const uri = useMemo(() => blurhashUri(hash), [hash]);
  const fill = [StyleSheet.absoluteFill, { backgroundColor }, style];
  return uri ? <Image source={{ uri }} resizeMode="stretch" style={fill} /> : <View style={fill} />;
}

/** A bitmap is the one format that needs no encoder: a header, and then the pixels as blue, green and red. */
function blurhashUri(hash: string | undefined): string | undefined {
  const pixels = hash && decodeBlurhash(hash, SIDE, SIDE);
  if (!pixels) return undefined;
  const file = new Uint8Array(BMP_HEADER_BYTES + pixels.length);
  const header = new DataView(file.buffer);
  file.set([0x42, 0x4d]);
  // These are the file's size, the pixels' offset, the size of the header's rest, the width, the height
  // (below zero for rows from the top), and one plane of 32 bits.
  const fields = [file.length, 0, BMP_HEADER_BYTES, 40, SIDE, -SIDE, 1 | (32 << 16)];
  for (const [index, value] of fields.entries()) header.setInt32(2 + 4 * index, value, true);
  for (let at = 0; at < pixels.length; at += 4)
    file.set(pixels.slice(at, at + 3).reverse(), BMP_HEADER_BYTES + at);
  return `data:image/bmp;base64,${toBase64(file)}`;
}
