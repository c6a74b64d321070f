export const LANG_RE = /^[A-Za-z0-9+#-]{1,32}$/;
export const USER_ID_RE = /^[A-Za-z0-9-]+$/;
export const MAX_URL_LENGTH = 2048;

const SCHEME = /^([a-z][a-z0-9+.-]*):(?:\/\/)?/i;
const OPENABLE_SCHEMES = new Set(["http", "https", "mailto", "tel"]);

/** Controls, the space, and the invisible and direction-changing characters that disguise an address. */
const DISGUISING = /[\p{Cc} \u00ad\u061c\u180e\u200b-\u200f\u2028-\u202e\u2060-\u2064\u2066-\u206f\ufeff]/u;

/** The address to open, or null when it may not be opened. */
export function safeHref(url: string): string | null {
  if (DISGUISING.test(url)) return null;
  if (/^www\./i.test(url)) return `https://${url}`;
  const scheme = SCHEME.exec(url)?.[1];
  return scheme && OPENABLE_SCHEMES.has(scheme.toLowerCase()) ? url : null;
}

export function isLinkAddress(url: unknown): url is string {
  return typeof url === "string" && url.length <= MAX_URL_LENGTH && safeHref(url) !== null;
}

export function urlWithoutScheme(url: string): string {
  return url.replace(SCHEME, "");
}

export function isSelfLabeledLink(label: string, url: string): boolean {
  return label === url || label === urlWithoutScheme(url);
}
