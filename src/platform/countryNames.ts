/** Names regions in the language, or in English where the device has no names in it. */
export function countryNames(language: string): (region: string) => string | undefined {
  const names = new Intl.DisplayNames([language, "en"], { type: "region", fallback: "none" });
  return (region) => names.of(region);
}
