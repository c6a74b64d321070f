/**
 * The PIN is remembered right after it was proved, to spare the user a second entry. It is never written
 * anywhere.
 */
let remembered: { userId: string; pin: string } | undefined;

export function rememberPin(userId: string, pin: string): void {
  remembered = { userId, pin };
}

export function rememberedPin(userId: string | null | undefined): string | null {
  return remembered && remembered.userId === userId ? remembered.pin : null;
}

export function forgetRememberedPin(): void {
  remembered = undefined;
}
