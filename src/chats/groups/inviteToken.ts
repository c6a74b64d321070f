/** The first invite code in a pasted link or message, in the case in which it was pasted. */
export function inviteTokenOf(text: string): string | undefined {
  return /[0-9a-f]{16,64}/i.exec(text)?.[0];
}
