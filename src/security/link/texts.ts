/*
 * Chooses the translated lines that describe a linked device, the history a tablet expects and the
 * phone's progress. Where a function gives null, there is nothing to say.
 */
import { t } from "../../foundation/i18n/translate";
import type { LinkRequest } from "../../wire/linking";
import type { LateHistory } from "../transfer/untilTaken";
import type { IncomingHistory, LinkPhoneStage } from "./deviceLinkStore";

/**
 * An unknown kind is shown as it came.
 */
export function kindName(kind: string): string {
  if (kind === "tablet") return t("deviceLink.kindTablet");
  if (kind === "desktop") return t("deviceLink.kindDesktop");
  return kind === "web" ? t("deviceLink.kindWeb") : kind;
}

/**
 * A tablet named "Den" gives "Den · " and the word for a tablet; without a name the kind stands
 * alone.
 */
export function linkDeviceTitle({ kind, deviceName }: LinkRequest["device"]): string {
  return deviceName ? `${deviceName} · ${kindName(kind)}` : kindName(kind);
}

export function linkIncomingLine(incoming: IncomingHistory, late: LateHistory): string | null {
  if (incoming === "importing") return t("deviceLink.incomingImporting");
  if (incoming === "waiting") return t("deviceLink.incomingWaiting");
  if (incoming === "overdue") return t("deviceLink.incomingOverdue");
  // With no transfer under way, a late history may still need a line.
  return lateHistoryLine(late);
}

export function lateHistoryLine({ stay, isLost }: LateHistory): string | null {
  // News from a stay that is over does not concern the present one.
  if (!stay || stay.isOver) return null;
  return t(isLost ? "deviceLink.historyLostText" : "deviceLink.incomingLate");
}

/**
 * There is no default, so the type checker reports a new kind of stage that has no line here.
 */
export function linkPhoneStageLine(stage: LinkPhoneStage): string | null {
  switch (stage.kind) {
    case "idle":
      return null;
    case "waitingDevice":
      return t("deviceLink.waitingDevice");
    case "sending":
      return t("deviceLink.sendingHistory");
    case "done":
      return t("deviceLink.doneWithHistory");
    case "historyFailed":
      return t(stage.reason === "noKeys" ? "deviceLink.historyNoKeys" : "deviceLink.historySendFailed");
    case "failed":
      // This message was already translated when the run failed.
      return stage.message;
  }
}
