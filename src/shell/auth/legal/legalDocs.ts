import { getLanguage, t } from "../../../foundation/i18n/translate";
import { buildValue } from "../../../platform/buildValues";

export interface LegalDocLink {
  key: string;
  title: string;
  url: string;
}

/** The documents exist in Russian and in English; the template names the language as "{lang}". */
export function legalDocUrl(template: string | undefined, language: string): string | undefined {
  const trimmed = template?.trim();
  if (!trimmed?.startsWith("https://")) return undefined;
  const [code] = language.trim().toLowerCase().split(/[-_]/);
  return trimmed.replaceAll("{lang}", code === "ru" ? "ru" : "en");
}

export const termsUrl = () => legalDocUrl(buildValue("TERMS_URL"), getLanguage());
export const consentUrl = () => legalDocUrl(buildValue("CONSENT_URL"), getLanguage());
export const privacyUrl = () => legalDocUrl(buildValue("PRIVACY_URL"), getLanguage());

/** Only the documents for which this build has an address. */
export function legalDocLinks(): LegalDocLink[] {
  return [
    { key: "privacy", title: t("settings.legal.privacy"), url: privacyUrl() },
    { key: "terms", title: t("settings.legal.terms"), url: termsUrl() },
    { key: "consent", title: t("settings.legal.consent"), url: consentUrl() },
  ].filter((link): link is LegalDocLink => link.url !== undefined);
}
