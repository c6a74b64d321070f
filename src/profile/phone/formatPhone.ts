export const digitsOf = (text: string) => text.replace(/\D/g, "");

const RUSSIAN_NUMBER = /^[78](\d{3})(\d{3})(\d{2})(\d{2})$/;

/** Groups a Russian number for reading, and leaves any other text as it is. */
export function formatPhoneE164(text: string): string {
  const digits = digitsOf(text);
  // Only without a plus is the 8 Russia's trunk prefix. After one it begins the code of another country.
  const isForeign = text.trimStart().startsWith("+") && digits.startsWith("8");
  return !isForeign && RUSSIAN_NUMBER.test(digits)
    ? digits.replace(RUSSIAN_NUMBER, "+7 ($1) $2-$3-$4")
    : text;
}
