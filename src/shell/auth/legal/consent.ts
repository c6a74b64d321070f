/*
 * Describes the two consents as the form holds them, requires both for completeness, and renames
 * them to the fields of the request.
 */
import type { Consents } from "../../../wire/auth";

export interface LegalConsent {
  terms: boolean;
  personalData: boolean;
}

export const EMPTY_CONSENT: LegalConsent = { terms: false, personalData: false };

export function isConsentComplete({ terms, personalData }: LegalConsent): boolean {
  return terms && personalData;
}

export function consentOnWire({ terms, personalData }: LegalConsent): Consents {
  return { acceptTerms: terms, acceptPersonalData: personalData };
}
