// What makes the built pages quick to load for the first time.
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import { build, type HtmlTagDescriptor, type Plugin, type Rolldown } from "vite";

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

const isPageBuild: Plugin["apply"] = (_config, { command, isSsrBuild }) => command === "build" && !isSsrBuild;

/** Puts NAME.br and NAME.gz beside each file, for the backend to send as they are. */
export const compressPages: Plugin = {
  name: "compress-pages",
  apply: isPageBuild,
  async writeBundle({ dir = "" }, bundle) {
    const names = Object.keys(bundle).filter((name) => COMPRESSIBLE.test(name));
    await Promise.all(names.map((name) => compress(join(dir, name))));
  },
};

/** The fonts that the first screen is set in. */
const FIRST_FONTS = /roboto-(latin|cyrillic)-wght-normal-.*\.woff2$/;

/** The chunk's own file, and the scripts and styles that must be there before it runs. */
function filesNeededBy(name: string, bundle: Rolldown.OutputBundle, found = new Set<string>()): Set<string> {
  const file = bundle[name];
  if (found.has(name) || file?.type !== "chunk") return found;
  found.add(name);
  for (const style of file.viteMetadata?.importedCss ?? []) found.add(style);
  for (const imported of file.imports) filesNeededBy(imported, bundle, found);
  return found;
}

function preloadTag(name: string): HtmlTagDescriptor {
  const kind = name.endsWith(".js")
    ? { rel: "modulepreload" }
    : { rel: "preload", as: name.endsWith(".css") ? "style" : "font" };
  return { tag: "link", attrs: { ...kind, crossorigin: true, href: `/${name}` }, injectTo: "head" };
}

/** The page runs the app's entry only once it holds the profile, but may fetch all that it needs at once. */
export const preloadEntry: Plugin = {
  name: "preload-entry",
  transformIndexHtml(html, { bundle = {}, path }): HtmlTagDescriptor[] {
    const entry = Object.values(bundle).find(
      (file) => file.type === "chunk" && file.moduleIds.some((id) => id.endsWith("/src/shell/entry.ts")),
    );
    if (!entry || path !== "/index.html") return [];
    const fonts = Object.keys(bundle).filter((name) => FIRST_FONTS.test(name));
    const needed = [...filesNeededBy(entry.fileName, bundle), ...fonts];
    return needed.filter((name) => !html.includes(name)).map(preloadTag);
  },
};

const LOOK_SCRIPT = "look.js";

/**
 * The app's own scripts wait for an answer of the server, and until then the page would show in the wrong look. This one is
 * no module, because those run after the first paint.
 */
export const wearLastLookFirst: Plugin = {
  name: "wear-last-look-first",
  apply: isPageBuild,
  async buildStart() {
    const rolldownOptions = {
      input: "src/platform/internal/page/wearLastLook.ts",
      output: { format: "iife" as const },
    };
    const built = await build({
      configFile: false,
      logLevel: "warn",
      build: { write: false, rolldownOptions },
    });
    const [script] = (built as Rolldown.RolldownOutput).output;
    this.emitFile({ type: "asset", name: LOOK_SCRIPT, source: script.code });
  },
  transformIndexHtml(_html, { bundle = {}, path }): HtmlTagDescriptor[] {
    const script = Object.values(bundle).find(
      (file) => file.type === "asset" && file.names.includes(LOOK_SCRIPT),
    );
    if (!script || path !== "/index.html") return [];
    return [{ tag: "script", attrs: { src: `/${script.fileName}` }, injectTo: "head-prepend" }];
  },
};
