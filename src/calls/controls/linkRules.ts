/*
 * Turns the states of the connection stages into texts, a summary and a verdict on stalling. No
 * clock is read here: the caller passes in the times, applies the stall rule first and then
 * describes or summarizes the result.
 */
import type { TextKey } from "../../foundation/i18n/bundles";
import { t } from "../../foundation/i18n/translate";
import type { CallLinkState, LinkStageState } from "../conference/snapshot";

export type LinkStage = keyof CallLinkState;

/** A path for media that has not come up by now will not: a firewall is in the way. */
export const ICE_STALL_MS = 18_000;

export const LINK_STAGE_ORDER: readonly LinkStage[] = ["server", "room", "ice", "peer"];

export const LINK_STAGE_LABEL: Readonly<Record<LinkStage, string>> = {
  get server() {
    return t("call.linkServer");
  },
  get room() {
    return t("call.linkRoom");
  },
  get ice() {
    return t("call.linkIce");
  },
  get peer() {
    return t("call.linkPeer");
  },
};

/** Any failure is told before any wait. */
const DESCRIPTIONS: readonly [LinkStage, LinkStageState, TextKey][] = [
  ["server", "fail", "call.linkServerFail"],
  ["room", "fail", "call.linkRoomFail"],
  ["ice", "fail", "call.linkIceFail"],
  ["server", "pending", "call.linkServerPending"],
  ["room", "pending", "call.linkRoomPending"],
  ["ice", "pending", "call.linkIcePending"],
  ["peer", "pending", "call.linkPeerPending"],
];

/**
 * Before the room is ok, a pending `ice` is no sign of trouble and must not count towards a stall.
 */
export const awaitsIce = (link: CallLinkState) => link.room === "ok" && link.ice === "pending";

export function applyIceStall(
  link: CallLinkState,
  roomOkSince: number | undefined,
  now: number,
): CallLinkState {
  // The limit is inclusive. With the room ok since 2000, the link is unchanged at 19999 and fails
  // at 20000. The failure goes into a copy, so the link passed in stays as it was.
  const hasStalled = awaitsIce(link) && roomOkSince !== undefined && now - roomOkSince >= ICE_STALL_MS;
  return hasStalled ? { ...link, ice: "fail" } : link;
}

export function describeLink(link: CallLinkState): string {
  // The first matching row wins, so the order of the table matters.
  return t(DESCRIPTIONS.find(([stage, state]) => link[stage] === state)?.[2] ?? "call.linkOk");
}

export function summarizeLink(link: CallLinkState): { state: LinkStageState; label: string } {
  // The peer is left out here, so that waiting for the other side is told only once the own
  // connection stands.
  const way = [link.server, link.room, link.ice];
  if (way.includes("fail")) return { state: "fail", label: t("call.linkTrouble") };
  if (way.includes("pending")) return { state: "pending", label: t("call.connecting") };
  if (link.peer === "pending") return { state: "pending", label: t("call.linkPeerPending") };
  return { state: "ok", label: t("call.linkOk") };
}
