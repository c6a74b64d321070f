import { crc32, deflateSync } from "node:zlib";
import { createCanvas } from "@napi-rs/canvas";

/** A landscape under a sky of the given hue, so that one can tell which way is up. */
export function landscapeJpeg({ width = 1600, height = 1200, hue = 210 } = {}): Buffer {
  const canvas = createCanvas(width, height);
  const ctx = canvas.getContext("2d");
  const sky = ctx.createLinearGradient(0, 0, 0, height);
  sky.addColorStop(0, `hsl(${hue}, 70%, 45%)`);
  sky.addColorStop(1, `hsl(${hue}, 80%, 90%)`);
  ctx.fillStyle = sky;
  ctx.fillRect(0, 0, width, height);
  const discs = [
    ["#ffe08a", 0.72, 0.3, 0.08],
    ["#4c9a5a", 0.2, 1.3, 0.55],
    ["#2f7544", 0.85, 1.4, 0.6],
  ] as const;
  for (const [color, x, y, radius] of discs) {
    ctx.fillStyle = color;
    ctx.beginPath();
    ctx.ellipse(x * width, y * height, radius * width, radius * (y > 1 ? height : width), 0, 0, 2 * Math.PI);
    ctx.fill();
  }
  return canvas.toBuffer("image/jpeg", 90);
}

/** Adds what a phone that is held upright adds: "turn me to the right", and the place as a GPS note. */
export function withCameraNotes(jpeg: Buffer, place: string): Buffer {
  const entry = (tag: number, type: number, count: number, value: number) =>
    [
      tag.toString(16).padStart(4, "0"),
      `000${type}`,
      ...[count, value].map((n) => n.toString(16).padStart(8, "0")),
    ].join("");
  const main = `0002${entry(0x112, 3, 1, 6 << 16)}${entry(0x8825, 4, 1, 38)}00000000`;
  const gps = `0001${entry(0x1c, 7, place.length, 56)}00000000`;
  const notes = Buffer.concat([
    Buffer.from("Exif\0\0MM\0*\0\0\0\x08"),
    Buffer.from(main + gps, "hex"),
    Buffer.from(place),
  ]);
  const marker = Buffer.of(0xff, 0xe1, (notes.length + 2) >> 8, (notes.length + 2) & 0xff);
  return Buffer.concat([jpeg.subarray(0, 2), marker, notes, jpeg.subarray(2)]);
}

/** A valid black PNG of one bit a pixel: some 30 KB that a decoder turns into a gigabyte. */
export function pngBomb(side = 16_384): Buffer {
  const word = (value: number) => Buffer.from(value.toString(16).padStart(8, "0"), "hex");
  function chunk(name: string, data: Buffer): Buffer {
    const body = Buffer.concat([Buffer.from(name), data]);
    return Buffer.concat([word(data.length), body, word(crc32(body))]);
  }
  return Buffer.concat([
    Buffer.from("89504e470d0a1a0a", "hex"),
    chunk("IHDR", Buffer.concat([word(side), word(side), Buffer.of(1, 0, 0, 0, 0)])),
    chunk("IDAT", deflateSync(Buffer.alloc(side * (side / 8 + 1)))),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}
