const contents = new Map<string, Promise<Buffer>>();

/**
 * Gives everybody the one copy of what never changes: with a copy for each, those who ask over and over and read nothing
 * would fill the memory. A failure is not kept.
 */
export function sharedContent(name: string, read: () => Promise<Buffer>): Promise<Buffer> {
  const content =
    contents.get(name) ??
    read().catch((error) => {
      contents.delete(name);
      throw error;
    });
  contents.set(name, content);
  return content;
}
