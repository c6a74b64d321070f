import qrcode from "qrcode-generator";

export interface QrMatrix {
  /** Modules per side, without a quiet zone. */
  size: number;
  /** One SVG path over all dark modules, in module units. */
  path: string;
}

const SMALLEST_VERSION_THAT_FITS = 0;

export function qrMatrix(value: string): QrMatrix {
  const code = qrcode(SMALLEST_VERSION_THAT_FITS, "M");
  // The library takes the low byte of each character; scanners expect UTF-8.
  code.addData(String.fromCharCode(...new TextEncoder().encode(value)));
  code.make();

  const size = code.getModuleCount();
  let path = "";
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      const start = x;
      while (x < size && code.isDark(y, x)) x++;
      if (x > start) path += `M${start} ${y}h${x - start}v1H${start}z`;
    }
  }
  return { size, path };
}
