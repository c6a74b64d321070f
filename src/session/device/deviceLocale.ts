import { localeIdentifier } from "../../platform/device";

export interface DeviceLocale {
  lang?: string;
  country?: string;
}

/** Reads "ru-RU", "ru_RU@calendar=…" and "zh-Hans-CN", whose second piece is a script and no country. */
export function parseLocale(identifier: string): DeviceLocale {
  const [lang, region = ""] = identifier.replace(/@.*/, "").split(/[-_]/);
  return {
    ...(lang && { lang: lang.toLowerCase() }),
    ...(/^[a-z]{2}$/i.test(region) && { country: region.toUpperCase() }),
  };
}

export function getDeviceLocale(): DeviceLocale {
  return parseLocale(localeIdentifier() ?? "");
}
