// What makes the built pages quick to load for the first time.
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import type { HtmlTagDescriptor, Plugin } from "vite";

const COMPRESSIBLE = /\.(html|m?js|json|css|svg|wasm|ttf)$/;
/** What fits one packet gains nothing. */
const MIN_BYTES = 1024;
/** The highest quality saves a tenth more, and would add many seconds to every start. */
const BROTLI = { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } };

async function compress(path: string): Promise<void> {
  const bytes = await readFile(path);
  if (bytes.length < MIN_BYTES) return;
  const [br, gz] = await Promise.all([promisify(brotliCompress)(bytes, BROTLI), promisify(gzip)(bytes)]);
  await Promise.all([writeFile(`${path}.br`, br), writeFile(`${path}.gz`, gz)]);
}

/** Puts NAME.br and NAME.gz beside each file, for the backend to send as they are. */
export const compressPages: Plugin = {
  name: "compress-pages",
  apply: (_config, { command, isSsrBuild }) => command === "build" && !isSsrBuild,
  async writeBundle({ dir = "" }, bundle) {
    const names = Object.keys(bundle).filter((name) => COMPRESSIBLE.test(name));
    await Promise.all(names.map((name) => compress(join(dir, name))));
  },
};

/** The page runs the app's entry only once it holds the profile, but may fetch it from the first moment. */
export const preloadEntry: Plugin = {
  name: "preload-entry",
  transformIndexHtml(_html, { bundle = {}, path }): HtmlTagDescriptor[] {
    if (path !== "/index.html") return [];
    return Object.values(bundle)
      .flatMap((file) =>
        file.type === "chunk" && file.moduleIds.some((id) => id.endsWith("/src/shell/entry.ts"))
          ? [file.fileName, ...file.imports]
          : [],
      )
      .map((name) => ({ tag: "link", attrs: { rel: "modulepreload", href: `/${name}` }, injectTo: "head" }));
  },
};
