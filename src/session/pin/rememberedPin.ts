/** Spares the user a second entry right after the PIN was proved. It is never written anywhere. */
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
