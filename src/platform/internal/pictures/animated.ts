/** Only GIFs need no look inside: a still picture is never sent as one. */
const GIF = "GIF8";

const textAt = (bytes: Uint8Array, from: number, to: number) =>
  new TextDecoder("latin1").decode(bytes.subarray(from, to));

/** Whatever may stand in front of the pixels, an animated PNG says so before they begin. */
function isAnimatedPng(bytes: Uint8Array, view: DataView): boolean {
  for (let at = 8; at + 8 <= bytes.length; at += 12 + view.getUint32(at)) {
    const chunk = textAt(bytes, at + 4, at + 8);
    if (chunk === "acTL") return true;
    if (chunk === "IDAT") return false;
  }
  return false;
}

/** Tells from its header whether a picture may have several frames, in any of the formats that a browser animates. */
export async function mayBeAnimated(file: Blob): Promise<boolean> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const view = new DataView(bytes.buffer);
  if (textAt(bytes, 0, 4) === GIF) return true;
  if (textAt(bytes, 1, 4) === "PNG") return isAnimatedPng(bytes, view);
  if (textAt(bytes, 8, 16) === "WEBPVP8X") return ((bytes[20] ?? 0) & 2) !== 0;
  // The brands of an AVIF or HEIC file stand in its first box.
  return textAt(bytes, 4, 8) === "ftyp" && /avis|msf1/.test(textAt(bytes, 8, view.getUint32(0)));
}
