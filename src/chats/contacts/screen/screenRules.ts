/*
 * Holds the decisions of the contacts screen as plain functions without state: which tabs exist,
 * what an empty screen says and which banners appear.
 */
import { t } from "../../../foundation/i18n/translate";
import type { TabChip } from "../../../uikit/buttons/TabChips";
import type { PersonCard } from "../personCards";

export type ContactsTab = "contacts" | "sent" | "incoming";

export type CardsByTab = Record<ContactsTab, PersonCard[]>;

export interface BannerFacts {
  hasVerifiedPhone: boolean;
  incoming: readonly PersonCard[];
  onAllTab: boolean;
  searching: boolean;
  screenEmpty: boolean;
}

export interface ContactsBanners {
  phoneBanner: boolean;
  pinnedInvite?: PersonCard;
  moreInvites: number;
}

/** A list of requests has a tab only while it has somebody in it. */
export function contactsTabs({ sent, incoming }: CardsByTab): TabChip<ContactsTab>[] {
  const requests: TabChip<ContactsTab>[] = [
    { key: "sent", label: t("contacts.sectionSent"), count: sent.length },
    { key: "incoming", label: t("contacts.sectionIncoming"), count: incoming.length },
  ];
  // A count of 0 is falsy and drops the chip: with nothing sent and 2 incoming, the result is the
  // contacts and the incoming chip. The first chip has no count and is never dropped.
  return [{ key: "contacts", label: t("contacts.tabsAll") }, ...requests.filter(({ count }) => count)];
}

export function resolveContactsEmptyCopy(hasPhone: boolean): { title: string; hint: string } {
  return hasPhone
    ? { title: t("contacts.emptyTitle"), hint: t("contacts.emptyHint") }
    : { title: t("contacts.emptyNoPhoneTitle"), hint: t("contacts.emptyNoPhoneHint") };
}

export function resolveContactsBanners(facts: BannerFacts): ContactsBanners {
  if (!facts.onAllTab || facts.searching || facts.screenEmpty) return { phoneBanner: false, moreInvites: 0 };
  // The first request is pinned and the others are counted, so 3 give 2 more. An empty list gives
  // no pinned request and 0.
  const [pinnedInvite, ...others] = facts.incoming;
  return { phoneBanner: !facts.hasVerifiedPhone, pinnedInvite, moreInvites: others.length };
}
