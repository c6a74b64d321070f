/** Nothing else in the sample, and no brush, has this colour. */
export const SECRET_COLOR = [255, 0, 255] as const;

/** The secret fills this share of the photo's width, at its left edge. */
const SECRET_SHARE = 0.1;

/** A page of fine print on a sky, with a secret strip along its left edge. */
export function drawSamplePhoto(canvas: CanvasRenderingContext2D, width: number, height: number): void {
  const sky = canvas.createLinearGradient(0, 0, width, height);
  sky.addColorStop(0, "#9CC8E8");
  sky.addColorStop(1, "#E8D9B0");
  canvas.fillStyle = sky;
  canvas.fillRect(0, 0, width, height);

  canvas.fillStyle = "#6E9E6A";
  canvas.beginPath();
  canvas.ellipse(width * 0.7, height, width * 0.5, height * 0.35, 0, 0, 2 * Math.PI);
  canvas.fill();

  const lineHeight = Math.max(width, height) / 60;
  canvas.fillStyle = "#101820";
  canvas.font = `${lineHeight * 0.9}px monospace`;
  for (let y = lineHeight; y < height + lineHeight; y += lineHeight) {
    canvas.fillText(`${Math.round(y * 7919)}-4276-ACCOUNT-`.repeat(12), 0, y);
  }

  canvas.fillStyle = `rgb(${SECRET_COLOR.join()})`;
  canvas.fillRect(0, 0, width * SECRET_SHARE, height);
}
