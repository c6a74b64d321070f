/** What the gallery's controls were told, oldest first. */
export const heard: unknown[] = [];

export const tell = (what: string) => () => void heard.push(what);
