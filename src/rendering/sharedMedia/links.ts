import { type RichTextValue, toRichBlocks } from "../../content/richText";

const WEB_ADDRESS = /^(https?:\/\/|www\.)[\p{L}\p{N}]/iu;
/** Browsers end the authority at a backslash too. */
const AUTHORITY = /^[a-z][a-z\d+.-]*:\/\/([^/\\?#]*)/i;

/** The web links of a text, each once, in the order of their first appearance. Code holds none. */
export function extractLinks(source: RichTextValue): string[] {
  if (!source.body) return [];
  const links = toRichBlocks(source)
    .flatMap((block) => (block.kind === "codeblock" ? [] : block.segments))
    .flatMap(({ url }) => (url && WEB_ADDRESS.test(url) ? url.replace(/^www\./i, "https://$&") : []));
  return [...new Set(links)];
}

/** The host that opening the link leads to. What stands before an "@" is a login, however much it looks like one. */
export function linkHost(url: string): string {
  const authority = AUTHORITY.exec(url)?.[1];
  const host = authority?.slice(authority.lastIndexOf("@") + 1).replace(/:[^\]]*$/, "") ?? url;
  return host.toLowerCase().replace(/^www\./, "");
}
