type Names = readonly (readonly [RegExp, string])[];

// The first match counts. Edge also calls itself Chrome and Safari, an iPhone "Mac OS X", and Android "Linux".
const BROWSERS: Names = [
  [/Edg\//, "Edge"],
  [/Firefox\//, "Firefox"],
  [/Chrome\//, "Chrome"],
  [/Safari\//, "Safari"],
];
const SYSTEMS: Names = [
  [/Windows/, "Windows"],
  [/iPhone|iPad/, "iOS"],
  [/Mac OS X|Macintosh/, "macOS"],
  [/Android/, "Android"],
  [/Linux/, "Linux"],
];

const UNKNOWN_AGENT_LENGTH = 60;

export function shortUserAgent(userAgent: string | null | undefined): string | null {
  if (!userAgent) return null;
  const found = [BROWSERS, SYSTEMS].flatMap(
    (names) => names.find(([mark]) => mark.test(userAgent))?.[1] ?? [],
  );
  return found.join(" · ") || userAgent.slice(0, UNKNOWN_AGENT_LENGTH);
}
