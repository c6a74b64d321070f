/*
 * Lays out the lines and buttons that failedView or limitedView choose, and adds no rule of its
 * own about what is offered.
 */
import { t } from "../../../foundation/i18n/translate";
import { now } from "../../../platform/clock";
import { InlineNotice, PrimaryButton } from "../../../uikit/UiKit";
import { buttonFor, ChooseOtherButton, PageBody, type PageProps } from "./pageParts";
import { failedView, limitedView } from "./panelViews";

/** The attempt has failed, or the limit of attempts is reached. */
export function SetbackPage({ flow, state }: PageProps<"failed" | "limited">) {
  // Only a limit depends on the time. The text key of a line is also its React key, so a view must
  // not return the same key twice.
  const { lines, retry, chooseOther } =
    state.kind === "failed" ? failedView(state, flow.available) : limitedView(state, flow.available, now());
  return (
    <PageBody>
      {lines.map(({ key, params }) => (
        <InlineNotice key={key} text={t(key, params)} />
      ))}
      {retry && <PrimaryButton {...buttonFor(flow, state.phone, retry)} loading={flow.loading} />}
      {chooseOther && <ChooseOtherButton flow={flow} phone={state.phone} />}
    </PageBody>
  );
}
