import { noteUnknownVariant } from "../../foundation/errors/unknownVariant";
import { formatMoscowDate } from "../../foundation/format/dates";
import type { TextKey } from "../../foundation/i18n/bundles";
import { t } from "../../foundation/i18n/translate";
import type { Premium } from "../../wire/account";
import type { PaymentOptionsView } from "./paymentOptions";

export interface PremiumView {
  visible: boolean;
  active: boolean;
  validUntilMs: number | null;
  /** The key of the text that tells where an active premium came from. */
  sourceKey: TextKey | null;
  /** It is set only where the cabinet may be opened. */
  action: "connect" | "extend" | null;
  /** The server offers only ways to pay that this version does not know. */
  unsupported: boolean;
}

const SOURCES = ["payment", "admin", "googlePlay", "appStore"] as const;

export function premiumView(status: Premium | undefined, options: PaymentOptionsView | null): PremiumView {
  const active = status?.type === "premiumActive";
  if (status && !active && status.type !== "premiumInactive") {
    noteUnknownVariant("account.premiumStatus", String(status.type));
  }
  const cabinet = options?.kind === "cabinet";
  const unsupported = options?.kind === "unsupported";
  const validUntilMs = Date.parse(status?.validUntil ?? "");
  const source = SOURCES.find((known) => known === status?.source);
  const action = active ? "extend" : "connect";
  // An entry that came only with the ways to pay would push away what a finger aims at.
  const mayBeSold = status !== undefined && options === null;
  return {
    visible: active || cabinet || unsupported || mayBeSold,
    active,
    validUntilMs: active && !Number.isNaN(validUntilMs) ? validUntilMs : null,
    sourceKey: active && source ? `premium.source.${source}` : null,
    action: cabinet ? action : null,
    unsupported,
  };
}

export function premiumStatusLine({ active, validUntilMs }: PremiumView): string {
  if (!active) return t("premium.status.inactive");
  if (validUntilMs === null) return t("premium.status.activeForever");
  return t("premium.status.activeUntil", { date: formatMoscowDate(validUntilMs) });
}
