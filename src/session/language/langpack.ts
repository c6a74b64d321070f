import { bundleStamp, getLanguage, setOverrides } from "../../foundation/i18n/translate";
import { isRecord } from "../../foundation/json";
import { getItem, removeItem, setItem } from "../../platform/keyValueStore";
import type { LanguagePackDifference } from "../../wire/langpack";
import { type ApiTransport, lastingTransport } from "../transport/apiTransport";
import { useLanguageStore } from "./languageStore";

/** The server's corrections to the texts of one language. */
interface LangpackCache {
  /**
   * This is the stamp of the bundled texts that the pack corrects; a build with other texts fetches the pack
   * anew.
   */
  stamp: string;
  version: number;
  strings: Record<string, string>;
}

export function createLangpackApi({ get }: ApiTransport) {
  return {
    getDifference: async (lang: string, fromVersion: number) =>
      (await get("/api/langpack.getDifference", { params: { lang, fromVersion } })).data,
  };
}

export const langpackApi = createLangpackApi(lastingTransport);

const hydrations = new Map<string, Promise<unknown>>();
const runningSyncs = new Map<string, Promise<void>>();

const storageKey = (lang: string) => `langpack.${lang}`;

function isCurrentPack(value: unknown): value is LangpackCache {
  return (
    isRecord(value) &&
    value.stamp === bundleStamp() &&
    typeof value.version === "number" &&
    isRecord(value.strings)
  );
}

async function readStored(lang: string): Promise<LangpackCache | undefined> {
  try {
    const text = await getItem(storageKey(lang));
    if (!text) return undefined;
    const stored: unknown = JSON.parse(text);
    if (isCurrentPack(stored)) return stored;
    await removeItem(storageKey(lang));
  } catch (error) {
    console.warn(`[langpack] сохранённые правки ${lang} не прочитаны:`, error);
  }
  return undefined;
}

async function applyStored(lang: string): Promise<LangpackCache | undefined> {
  const stored = await readStored(lang);
  if (stored && Object.keys(stored.strings).length > 0) setOverrides(lang, stored.strings);
  return stored;
}

/** A difference that starts from another version than the stored one is the whole pack. */
function patchedStrings(stored: LangpackCache | undefined, difference: LanguagePackDifference) {
  const base = stored?.version === difference.fromVersion ? stored.strings : {};
  // A value that is not a string is dropped: once stored, it would make `t` throw at every start.
  const texts = Object.entries(difference.strings).filter(
    ([, text]) => typeof text === "string" || text === null,
  );
  const strings = { ...base, ...Object.fromEntries(texts) };
  for (const key of difference.deleted) delete strings[key];
  return strings;
}

async function sync(lang: string, force: boolean): Promise<void> {
  const stored = await applyStored(lang);
  if (stored && !force) return;
  const fromVersion = stored?.version ?? 0;
  const difference = await langpackApi.getDifference(lang, fromVersion);
  const { version } = difference;
  if (version === fromVersion) return;

  const pack: LangpackCache = { stamp: bundleStamp(), version, strings: patchedStrings(stored, difference) };
  setOverrides(lang, pack.strings);
  await setItem(storageKey(lang), JSON.stringify(pack));
  const count = Object.keys(pack.strings).length;
  console.log(`[langpack] ${lang}: правки v${fromVersion} → v${version} (${count} строк)`);
  useLanguageStore.getState().bumpPackRev();
}

/** Asks the server only when forced or when no pack is stored. Never rejects. */
export function syncLangpack(lang: string, { force = false } = {}): Promise<void> {
  const run =
    runningSyncs.get(lang) ??
    sync(lang, force)
      .catch((error) => console.warn(`[langpack] догон правок ${lang} не удался:`, error))
      .finally(() => runningSyncs.delete(lang));
  runningSyncs.set(lang, run);
  return run;
}

/** Makes `t` speak the user's language in a background entry, without the network. */
export async function hydrateLocale(): Promise<void> {
  await useLanguageStore.getState().hydrate();
  const lang = getLanguage();
  if (!hydrations.has(lang)) hydrations.set(lang, applyStored(lang));
  await hydrations.get(lang);
}
