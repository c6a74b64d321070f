import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createCanvas, loadImage } from "@napi-rs/canvas";
import { test } from "../fixture";

const SIDE = 960;
const NO_COLOR = 128;

/** Writes a video of one grey frame, with the picture fitted into its middle. */
async function film(file: string, picture?: Uint8Array): Promise<void> {
  const ctx = createCanvas(SIDE, SIDE).getContext("2d");
  if (picture) {
    const image = await loadImage(picture);
    const scale = SIDE / Math.max(image.width, image.height);
    const [width, height] = [image.width * scale, image.height * scale];
    ctx.drawImage(image, (SIDE - width) / 2, (SIDE - height) / 2, width, height);
  }
  const green = ctx.getImageData(0, 0, SIDE, SIDE).data.filter((_, index) => index % 4 === 1);
  const header = `YUV4MPEG2 W${SIDE} H${SIDE} F15:1 Ip A1:1 C420jpeg\nFRAME\n`;
  writeFileSync(
    file,
    Buffer.concat([Buffer.from(header), Buffer.from(green), Buffer.alloc(SIDE ** 2 / 2, NO_COLOR)]),
  );
}

interface Camera {
  file: string;
  /** The browser reads the file anew each time that the camera is opened. */
  pointAt(picture?: Uint8Array): Promise<void>;
}

/** Tests in a browser whose camera sees what the test holds before it. */
export const testWithCamera = test.extend<object, { camera: Camera }>({
  camera: [
    async ({}, use) => {
      const folder = mkdtempSync(join(tmpdir(), "zuna-camera-"));
      const file = join(folder, "view.y4m");
      await film(file);
      await use({ file, pointAt: (picture) => film(file, picture) });
      rmSync(folder, { recursive: true, force: true });
    },
    { scope: "worker" },
  ],
  launchOptions: [
    ({ launchOptions, camera }, use) =>
      use({
        ...launchOptions,
        args: [...(launchOptions.args ?? []), `--use-file-for-fake-video-capture=${camera.file}`],
      }),
    { scope: "worker" },
  ],
});
