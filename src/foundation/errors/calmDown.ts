import type { CalmDown } from "../../wire/records";
import { formatDayTime } from "../format/dates";
import { t } from "../i18n/translate";

// A calm-down is a moderator's restriction of the account, which ends by itself.

export const CalmDownKind = { ChatCreate: "chatCreate", MessageSend: "messageSend" } as const;
export type CalmDownKind = CalmDown["kind"];

export function activeCalmDown(
  calmDowns: readonly CalmDown[] | null | undefined,
  kind: CalmDownKind,
  serverTime: number,
): CalmDown | undefined {
  return calmDowns?.find((calmDown) => calmDown.kind === kind && Date.parse(calmDown.until) > serverTime);
}

export function calmDownErrorKey(kind: string | undefined) {
  return kind === CalmDownKind.MessageSend ? "errors.CALMDOWN_ACTIVE_MESSAGE_SEND" : "errors.CALMDOWN_ACTIVE";
}

/** A language pack may have emptied the text; whoever cannot send must still be told until when. */
export function calmDownText(kind: string | undefined, until = ""): string | undefined {
  const untilMs = Date.parse(until);
  const date = Number.isFinite(untilMs) ? formatDayTime(untilMs) : until;
  const text = t(calmDownErrorKey(kind), { date });
  if (text) return text;
  return kind === CalmDownKind.MessageSend
    ? `Отправка сообщений ограничена модератором до ${date}`
    : undefined;
}
