/** An address with user information before its host does not match. */
const WEB_ADDRESS = /^(https?):\/\/(\[[^\]/?#@]*\]|[^:/?#@]+)(?::(\d+))?(?:[/?#]|$)/;

/** The port is always named, with its digits as they were written. */
export function originOf(url: string): string | null {
  const [, scheme, host, port] = WEB_ADDRESS.exec(url.trim().toLowerCase()) ?? [];
  return host ? `${scheme}://${host}:${port ?? (scheme === "https" ? "443" : "80")}` : null;
}

export function isSameOrigin(a: string, b: string): boolean {
  const origin = originOf(a);
  return origin !== null && origin === originOf(b);
}

export function shouldSendMapAuth(apiBaseUrl: string, styleUrls: readonly string[]): boolean {
  const configured = styleUrls.filter((url) => url !== "");
  return configured.length > 0 && configured.every((url) => isSameOrigin(url, apiBaseUrl));
}
