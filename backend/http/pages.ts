/*
 * Serves the files of a folder, and a small script that sets the build values as a global.
 * servePage turns the path into a file below the folder, refuses what lies elsewhere or is no
 * file, and picks a compressed copy if the caller accepts one. Files in the hashed folder go
 * through sharedContent and may be cached for good; the others are read from disk again for each
 * request.
 */
import { readFile, stat } from "node:fs/promises";
import { extname, join, resolve, sep } from "node:path";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { noticePublicKey } from "../notices/notices";
import type { BackendOptions } from "../settings";
import { CACHE_FOR_GOOD, type Exchange, HTML_TYPE, JSON_TYPE, SCRIPT_TYPE, send } from "./exchange";
import { sharedContent } from "./sharedContent";

const TYPE_BY_EXTENSION = new Map([
  [".html", HTML_TYPE],
  [".js", SCRIPT_TYPE],
  [".mjs", SCRIPT_TYPE],
  [".json", JSON_TYPE],
  [".map", JSON_TYPE],
  [".css", "text/css; charset=utf-8"],
  [".txt", "text/plain; charset=utf-8"],
  [".wasm", "application/wasm"],
  [".svg", "image/svg+xml"],
  [".png", "image/png"],
  [".jpg", "image/jpeg"],
  [".webp", "image/webp"],
  [".ico", "image/x-icon"],
  [".ttf", "font/ttf"],
  [".woff2", "font/woff2"],
  [".mp3", "audio/mpeg"],
  [".ogg", "audio/ogg"],
  [".wav", "audio/wav"],
  [".mp4", "video/mp4"],
]);

/** The build puts a hash of its content into the name of every file here. */
const HASHED_FOLDER = "assets";

function decodePath(pathname: string): string {
  try {
    // A malformed escape such as "%zz" makes this throw, which is the caller's mistake and so ends
    // as NOT_FOUND.
    return decodeURIComponent(pathname);
  } catch {
    return refuse("NOT_FOUND");
  }
}

const isFile = (path: string) =>
  stat(path).then(
    (found) => found.isFile(),
    () => false,
  );

/** The build puts these beside a file that is worth compressing. The smaller comes first. */
const ENDING_BY_ENCODING = { br: ".br", gzip: ".gz" };

async function compressedCopy(path: string, acceptEncoding = "") {
  const accepted = acceptEncoding.replaceAll(" ", "").split(",");
  for (const [encoding, ending] of Object.entries(ENDING_BY_ENCODING)) {
    // "gzip;q=0" and "gzip;q=0.0" refuse the encoding, "gzip;q=0.5" accepts it. Other weights do
    // not count: br wins whenever it is accepted and its copy exists.
    const isAccepted = accepted.some((one) => one.split(";")[0] === encoding && !/;q=0(\.0*)?$/.test(one));
    if (isAccepted && (await isFile(path + ending))) return { path: path + ending, encoding };
  }
  return undefined;
}

export async function servePage(folder: string, { request, response, url }: Exchange): Promise<void> {
  const root = resolve(folder);
  const path = join(root, url.pathname === "/" ? "index.html" : decodePath(url.pathname));
  // Checked after decoding and joining, since only then are ".." steps resolved. The separator
  // matters: without it, a root of /srv/pages would also let in /srv/pages-old.
  if (!path.startsWith(root + sep) || !(await isFile(path))) refuse("NOT_FOUND");

  const copy = await compressedCopy(path, request.headers["accept-encoding"]);
  const served = copy?.path ?? path;
  const isHashed = path.startsWith(join(root, HASHED_FOLDER) + sep);
  const read = () => readFile(served);
  // The type comes from the original path, because "app.js.br" would be looked up as ".br" and go
  // out as plain bytes.
  send(response, 200, await (isHashed ? sharedContent(served, read) : read()), {
    ...(copy && { "content-encoding": copy.encoding }),
    vary: "Accept-Encoding",
    "content-type": TYPE_BY_EXTENSION.get(extname(path)) ?? "application/octet-stream",
    "cache-control": isHashed ? CACHE_FOR_GOOD : "no-cache",
  });
}

export function serveBuildValues(
  backend: Backend,
  { response }: Exchange,
  given: BackendOptions["buildValues"],
) {
  const values = { SERVICE_SIGNING_KEYS: noticePublicKey(backend), ...given };
  send(response, 200, `globalThis.BUILD_VALUES = ${JSON.stringify(values)};\n`, {
    "content-type": SCRIPT_TYPE,
  });
}
