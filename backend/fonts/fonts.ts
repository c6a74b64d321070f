// The faces of the photo editor's captions, each with Cyrillic and Latin in one file, taken from their packages.
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { inflateSync } from "node:zlib";
import { refuse } from "../core/refusal";
import { CACHE_FOR_GOOD, type Exchange, send } from "../http/exchange";
import { sharedContent } from "../http/sharedContent";

export const FONTS_PATH = "/static/fonts/v1/";

const CYRILLIC_LETTERS = Array.from({ length: 0x60 }, (_, offset) => 0x400 + offset);

const packages = createRequire(import.meta.url);

const readPackaged = (file: string) => readFile(packages.resolve(file));

function wholeFace(name: string, folder: string, file: string) {
  const from = `@expo-google-fonts/${folder}`;
  return { name, licence: `${from}/LICENSE_FONT`, read: () => readPackaged(`${from}/${file}`) };
}

const FACES = [
  {
    name: "RubikBubbles-Regular",
    licence: "@fontsource/rubik-bubbles/LICENSE",
    read: joinRubikBubbles,
  },
  wholeFace("RussoOne-Regular", "russo-one", "400Regular/RussoOne_400Regular.ttf"),
  wholeFace("Lobster-Regular", "lobster", "400Regular/Lobster_400Regular.ttf"),
  wholeFace("Caveat-Bold", "caveat", "700Bold/Caveat_700Bold.ttf"),
  wholeFace("Comfortaa-Bold", "comfortaa", "700Bold/Comfortaa_700Bold.ttf"),
  wholeFace("PTMono-Regular", "pt-mono", "400Regular/PTMono_400Regular.ttf"),
  wholeFace("MarckScript-Regular", "marck-script", "400Regular/MarckScript_400Regular.ttf"),
];

/** This face is packaged only as one file for each script. */
async function joinRubikBubbles(): Promise<Buffer> {
  const { Font }: typeof import("fonteditor-core") = packages("fonteditor-core");
  const open = async (script: string, subset?: number[]) =>
    Font.create(
      await readPackaged(`@fontsource/rubik-bubbles/files/rubik-bubbles-${script}-400-normal.woff`),
      {
        type: "woff",
        subset,
        compound2simple: true,
        inflate: (deflated) => Array.from(inflateSync(Uint8Array.from(deflated))),
      },
    );
  // Both files hold the blank and a few signs, and a font must not map a character twice.
  const [latin, cyrillic] = await Promise.all([open("latin"), open("cyrillic", CYRILLIC_LETTERS)]);
  return latin.merge(cyrillic, { scale: 1 }).write({ type: "ttf", toBuffer: true });
}

/** Each face's licence lies beside it, as "<name>.OFL.txt". */
export async function serveFont({ response, url }: Exchange): Promise<void> {
  const file = url.pathname.slice(FONTS_PATH.length);
  const answer = async (read: () => Promise<Buffer>, type: string) =>
    send(response, 200, await sharedContent(url.pathname, read), {
      "content-type": type,
      "cache-control": CACHE_FOR_GOOD,
    });
  for (const { name, licence, read } of FACES) {
    if (file === `${name}.ttf`) return answer(read, "font/ttf");
    if (file === `${name}.OFL.txt`) return answer(() => readPackaged(licence), "text/plain; charset=utf-8");
  }
  refuse("NOT_FOUND");
}
