/**
 * Defines the playback rates on offer, and steps, parses and labels them.
 */
export const VOICE_RATES = [1, 1.5, 2] as const;

export type VoiceRate = (typeof VOICE_RATES)[number];

export function nextVoiceRate(rate: number): VoiceRate {
  const rates: readonly number[] = VOICE_RATES;
  // After 2 the index runs off the end and gives 1. An unknown rate has index -1, so it also leads
  // to 1.
  return VOICE_RATES[rates.indexOf(rate) + 1] ?? 1;
}

export function parseVoiceRate(stored: unknown): VoiceRate {
  return VOICE_RATES.find((rate) => rate === stored) ?? 1;
}

export function voiceRateLabel(rate: number): string {
  return `${rate}×`;
}
